/*
 * Sends the service requests that are too large, out of range, oddly addressed or damaged, and
 * expects refusals instead of faults. Apart from the statuses and codes that single tests compare,
 * the verdict lies in the log: the service writes its lines into a shared array, which has to be
 * empty after each test. Odd values come from a generator with a fixed seed and follow the
 * protocol's own descriptors, so they fit the commands' fields.
 */
import { request as httpRequest, type OutgoingHttpHeaders } from 'node:http';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { commandNumbers, encodeRequest, resultCodes, type CommandName } from '@protocol';
import descriptors from '@protocol/generated/protocol.json' with { type: 'json' };
import { MOST_ITEMS, MOST_SETTINGS } from './commands/limits';
import { post, startTestService, type TestService, type TestUser } from './testing';

let service: TestService;
let user: TestUser;
const faults: string[] = [];

beforeAll(async () => {
  service = await startTestService({ log: (line) => faults.push(line) });
  user = await service.addUser('mira');
});
// splice empties the array while returning its lines, so a fault is charged to the test that
// caused it and not to the next.
afterEach(() => expect(faults.splice(0)).toEqual([]));
afterAll(() => service.remove());

/** Status and result code of a request whose announced body never comes. */
function sendHead(method: string, path: string, headers: OutgoingHttpHeaders = {}) {
  // flushHeaders sends the head alone, and the request is never ended. An answer therefore proves
  // that the service decided without the body; if it waited for one, the promise would stay open
  // until the test times out. Without an x-ret header the result is the bare status, such as 403.
  return new Promise<string>((resolve, reject) => {
    const request = httpRequest(service.address, { method, path, headers }, (response) => {
      resolve(`${response.statusCode} ${String(response.headers['x-ret'] ?? '')}`.trim());
      request.destroy();
    });
    request.on('error', reject).flushHeaders();
  });
}

const command = `/command/${commandNumbers.DiskUserInfoGet}`;
const login = `/command/${commandNumbers.RelqLogin}`;
const noSession = `200 ${resultCodes.sessionEnded}`;

it.each([
  [command, {}, noSession],
  [command, { host: 'zyvo.localhost:1' }, noSession],
  [command, { host: 'localhost:1', origin: 'http://localhost:1' }, noSession],
  [command, { origin: 'https://evil.example' }, '403'],
  [command, { origin: 'http://127.0.0.1:1' }, '403'],
  [command, { origin: 'null' }, '403'],
  ['/upload', { origin: 'https://evil.example' }, '403'],
  ['/upload?check_key=unknown', {}, '200'],
  ['/account/register', { host: 'rebound.example' }, '421'],
  [login, {}, '413'],
])('answers %s with %o before it reads the body: %s', async (path, headers, answer) => {
  // Announces 16777216 bytes, of which none are sent.
  expect(await sendHead('POST', path, { 'content-length': 1 << 24, ...headers })).toBe(answer);
});

it('refuses fields that are out of range', async () => {
  const file = { pdir_key: user.mainFolder, filename: 'a.jpg' };
  const settings = Array.from({ length: MOST_SETTINGS + 1 }, (_, key) => ({ key: `${key}` }));
  // Lists of empty items suffice, since here it is their number that counts.
  const empty = (length: number) => ({ file_list: new Array<object>(length).fill({}) });
  const refusals = [
    user.command('DiskFileUpload', { ...file, file_attr_mtime: -1 }),
    user.command('DiskFileUpload', { ...file, ext_info: { take_time: 2 ** 52 } }),
    user.command('CloudConfigSet', { item: [{ key: 'a', value: 'x'.repeat(1 << 20) }] }),
    user.command('CloudConfigSet', { item: settings }),
    user.command('DiskDirFileBatchDelete', empty(MOST_ITEMS + 1)),
    user.command('DiskDirFileBatchDelete', empty(31 * MOST_ITEMS)),
  ].map((answer) => answer.catch(({ ret }: { ret: number }) => ret));
  const { badRequest, notAllowed, tooManyItems } = resultCodes;
  // The order is that of the requests above. One item too many gets a code of its own, while 31
  // times the limit is a bad request. A request that succeeded would put its answer here instead
  // of a code and fail the comparison.
  expect(await Promise.all(refusals)).toEqual([
    badRequest,
    badRequest,
    badRequest,
    notAllowed,
    tooManyItems,
    badRequest,
  ]);
}, 60_000);

// Fourteen roads with seven tails and two methods make 196 requests; the account actions add 20.
// The object whose toString and valueOf are numbers throws when code tries to turn it into text.
it('has no fault of its own over odd addresses and account requests', async () => {
  const roads = 'upload download play package thumb update/feed open_client zvclient_jump support';
  const pages = ['', 'zyvo_previewer.html', 'compress_file_previewer.html', 'command', 'account'];
  const tails = ['', '/[', '/%', '/%00/-1', '/constructor', '?key=.&offset=1e99', '?uin=x&s_url=%'];
  for (const road of [...roads.split(' '), ...pages]) {
    for (const tail of tails) {
      for (const method of ['GET', 'POST']) {
        const status = await sendHead(method, `/${road}${tail}`, { 'content-length': 0 });
        expect(status, `${method} /${road}${tail}`).not.toBe('500');
      }
    }
  }
  for (const action of ['register', 'sign-in', 'refresh', 'sign-out']) {
    for (const odd of [{ toString: 1, valueOf: 1 }, [[]], null, -1, '\ud800']) {
      const body = JSON.stringify({ uin: odd, account: odd, password: odd, refresh_ticket: '' });
      const { status } = await post(`${service.address}/account/${action}`, body, {
        'content-type': 'application/json',
      });
      expect(status).toBeLessThan(500);
    }
  }
}, 60_000);

interface Descriptor {
  fields?: Record<string, { type: string; rule?: string; options?: { jstype?: string } }>;
}

const messages = descriptors.nested.zyvo.nested as Record<string, Descriptor | undefined>;
const numbers = [0, 1, 2, 3, 10, 16, -1, 2 ** 31 - 1];
const longNumbers = [0, 1, 2, 1000, 2 ** 40, 2 ** 53 - 1, -1];
const texts = ['', 'a.jpg', '..', '\0', '-1', '1e99', '9'.repeat(16), '1:', 'null', '%', '{}'];
const moreTexts = ['{"value":1e999,"id":0.5}', 'f'.repeat(32), 'f'.repeat(40), '名'.repeat(300)];

let seed = 1;

/**
 * Repeats the same sequence in each run, so a failure can be reproduced. From seed 1 the first
 * step gives 48271, which picks index 7 of eight values. An added or removed call shifts all later
 * picks.
 */
function pick<Value>(values: Value[]): Value {
  seed = (seed * 48271) % 2147483647;
  return values[seed % values.length];
}

/** Keys are mostly real ones, so that a request gets beyond the first refusal. */
function oddValue(type: string, name: string, keys: Record<string, string[]>, depth = 0): unknown {
  if (type === 'bool') return pick([true, false]);
  if (type === 'double') return pick([0.5, NaN, -90]);
  if (type.endsWith('64')) return pick(longNumbers);
  if (type === 'string' || type === 'bytes') {
    const real = /dir_(key|list)/.test(name) ? keys.folders : /file_id/.test(name) && keys.files;
    return pick(real ? [...real, ''] : [...texts, ...moreTexts]);
  }
  const fields = messages[type.replace(/^\.?zyvo\./, '')]?.fields;
  if (!fields) return pick(numbers);
  // Required fields are always filled, others two times in three. From depth 4 on the optional
  // ones are left out, which ends messages that contain themselves.
  const chosen = Object.entries(fields).filter(
    ([, { rule }]) => rule === 'required' || (depth < 4 && pick([true, true, false])),
  );
  return Object.fromEntries(
    chosen.map(([field, { type: inner, rule, options }]) => {
      // Fields with a jstype are given as text and without a sign, so -1 becomes "1".
      const value = () =>
        options?.jstype
          ? String(Math.abs(pick(longNumbers)))
          : oddValue(inner, field, keys, depth + 1);
      return [field, rule === 'repeated' ? [value(), value()] : value()];
    }),
  );
}

// The emoji takes two code units, the 200th and 201st, so a cut after 200 would split it.
it.each([
  ['/product/16980', new URLSearchParams({ nickname: `${'a'.repeat(199)}😀` })],
  ['/promly/UserActionReport', '{"action_id":102,"item_id":{"toString":1,"valueOf":1}}'],
])('takes an odd report at %s', async (path, body) => {
  expect((await post(service.address + path, String(body), {})).status).toBeLessThan(300);
});

// Each command gets an empty body and 20 rounds of two, 41 requests in all. Their answers are not
// compared; the log check after the test decides.
it('has no fault of its own over odd and damaged commands', async () => {
  const { authorization, mainFolder } = user;
  for (const [name, number] of Object.entries(commandNumbers) as [CommandName, number][]) {
    const send = (body: Uint8Array) =>
      post(`${service.address}/command/${number}`, body, { authorization });
    await send(Buffer.alloc(0));
    // A new folder for each command, as earlier ones may have deleted or moved theirs.
    const folder = await user.command('DiskDirCreate', { pdir_key: mainFolder, dir_name: name });
    const keys = {
      folders: [mainFolder, folder.dir_key!],
      files: ['a.jpg', 'b.txt'].map((file) => service.addFile(folder.dir_key!, file).key),
    };
    for (let round = 0; round < 20; round += 1) {
      const body = encodeRequest(name, oddValue(`${name}MsgReq`, '', keys) as never);
      await send(body);
      // Changes one byte in place, after the intact body has been answered. An empty body has no
      // index to pick and stays empty.
      body[pick([...body.keys()])] = pick([0, 0x7f, 0xff]);
      await send(body);
    }
  }
}, 120_000);
