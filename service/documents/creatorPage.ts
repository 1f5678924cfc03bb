import type { IncomingMessage, ServerResponse } from 'node:http';
import { answerNotice, answerRedirect } from '../pages/notices';
import { requireBrowserActor } from '../pages/browserActor';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import type { DocumentEnding } from './emptyDocuments';
import { makeDocument } from './makeDocument';

const kinds = new Map<string | null, [DocumentEnding, name: string]>([
  ['mdoc', ['docx', '新建文档']],
  ['doc', ['docx', '新建文档']],
  ['mxls', ['xlsx', '新建表格']],
  ['xls', ['xlsx', '新建表格']],
  ['ppt', ['pptx', '新建演示文稿']],
]);

/** `GET /create`: makes the document and goes on to its page, so that a reload makes no second one. */
export async function showCreator(
  core: ServiceCore,
  request: IncomingMessage,
  response: ServerResponse,
  { searchParams }: URL,
): Promise<void> {
  const actor = requireBrowserActor(core, request, response);
  if (!actor) return;
  const kind = kinds.get(searchParams.get('type'));
  const isFromElsewhere = request.headers['sec-fetch-site'] === 'cross-site';
  if (!kind || isFromElsewhere) return answerNotice(response, 400, '无法新建该文档');
  const [ending, name] = kind;
  const pdirKey = searchParams.get('pdirKey') ?? '';
  try {
    const file = await makeDocument(core, actor, ending, pdirKey, name);
    const query = new URLSearchParams({ fileId: file.key, pdirKey, isNew: '1' });
    answerRedirect(response, `/trans?${query}`);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    answerNotice(response, 409, `新建失败：${error.message}`);
  }
}
