import {
  commandNumbers,
  decodeAnswer,
  encodeRequest,
  type CommandName,
  type ExtReqHead,
} from '@protocol';
import descriptors from '@protocol/generated/protocol.json' with { type: 'json' };
import { post, type TestService, type TestUser } from '../../testing';

/** What somebody knows of an item, by the names that requests have for it. */
export type Known = Record<string, string | number | boolean | undefined>;

export interface Person {
  /** Without it they have only a browser. */
  user?: TestUser;
  cookie: string;
}

/** What went out, and what came back for it. */
export interface Exchange {
  sent: string;
  answer: string;
}

const messages = descriptors.nested.zyvo.nested as Record<
  string,
  { fields?: Record<string, { type: string; rule?: string }> } | undefined
>;

/** Sends the command with all that is known, in whatever field it fits. */
export async function askBy(
  name: CommandName,
  { address }: TestService,
  { user, cookie }: Person,
  known: Known,
  head?: ExtReqHead,
): Promise<Exchange> {
  const ofArchive = { file_id: known.packed, task_id: 'listing' };
  const request = messageOf(`${name}MsgReq`, {
    ...known,
    ...(name.includes('CompressedFile') && ofArchive),
  });
  const { headers, body } = await post(
    `${address}/command/${commandNumbers[name]}`,
    encodeRequest(name, request as never, head),
    { cookie, ...(user && { authorization: user.authorization }) },
  );
  const answer = headers['x-ret'] === '0' ? decodeAnswer(name, body) : headers['x-ret-msg'];
  return { sent: JSON.stringify(request), answer: JSON.stringify(answer) };
}

function messageOf(type: string, known: Known, depth = 0): object {
  const fields = Object.entries(messages[type]?.fields ?? {});
  return Object.fromEntries(
    fields.flatMap(([name, { type: typeName, rule }]) => {
      const inner = typeName.replace(/^\.?zyvo\./, '');
      const isMessage = Boolean(messages[inner]?.fields);
      if (isMessage && depth > 3) return [];
      const value = isMessage
        ? messageOf(inner, known, depth + 1)
        : valueFor(inner, known[`${name} ${inner}`] ?? known[name], rule === 'required');
      if (value === undefined) return [];
      return [[name, rule === 'repeated' ? [value] : value]];
    }),
  );
}

/** Nothing where the field takes no such value, unless it has to have one. */
function valueFor(type: string, value: Known[string], isRequired: boolean): Known[string] {
  const isText = type === 'string' || type === 'bytes';
  if (isText && value !== undefined) return String(value);
  if (typeof value === (type === 'bool' ? 'boolean' : 'number')) return value;
  if (!isRequired) return undefined;
  return isText ? '' : type === 'bool' ? false : 0;
}

/** Sends a line of the pages' table, with what is known in place of its words in capitals. */
export async function openPage(
  line: string,
  { address }: TestService,
  { cookie }: Person,
  known: Known,
): Promise<Exchange> {
  const [wish, pattern] = line.split(' ');
  const path = pattern.replace(/[A-Z]{4,}/g, (name) => String(known[name]));
  const isForm = wish === 'FORM';
  const response = await fetch(address + path, {
    method: isForm ? 'POST' : wish,
    headers: { cookie },
    body: isForm ? announcement(known) : undefined,
  });
  const headers = JSON.stringify([...response.headers]);
  const content = Buffer.from(await response.arrayBuffer()).toString('latin1');
  return { sent: path, answer: headers + content };
}

/** As a page's upload engine sends it. */
function announcement({ pdir_key, file_sha, file_size }: Known): FormData {
  const file = { pdir_key, filename: 'guess.png', file_sha, file_size };
  const ReqMsg_body = { 'zyvo.PreUploadMsgReq_body': { common_upload_req: file } };
  const form = new FormData();
  form.set('json', JSON.stringify({ req_body: { ReqMsg_body } }));
  form.set('upload', '');
  return form;
}
