/*
 * Checks the generated descriptors and types against a fresh compile, then sends records through
 * the encoders and decoders to compare what comes back. The tests share no state beyond the
 * preloaded descriptors, so their order is free. Two of them decode with a codec built from those
 * descriptors alone, which shows that both sets agree on the wire.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { compileProtocol } from './compile';
import preload from './generated/protocolPreload.json' with { type: 'json' };
import { decodeAnswer, decodeRequest, encodeAnswer, encodeRequest, MessageCodec } from './index';

const generated = (name: string) =>
  readFileSync(new URL(`./generated/${name}`, import.meta.url), 'utf8');

// The trip through JSON leaves plain data to compare with the parsed files; `messages.ts` must
// match to the character.
it('has generated files that belong to the sources', () => {
  const { main, preload: startUp, types } = compileProtocol();
  expect(JSON.parse(generated('protocol.json'))).toEqual(JSON.parse(JSON.stringify(main)));
  expect(preload).toEqual(JSON.parse(JSON.stringify(startUp)));
  expect(generated('messages.ts')).toBe(types);
});

// The tag `b2e20c` is 209202, that is 26150 << 3 | 2, and `6162` is "ab" itself.
it('writes keys as UTF-8 text under the number of the command', () => {
  const bytes = encodeRequest('LibDirPathGet', { dir_key: 'ab' });
  // ReqMsg_body { ext_req_head {}, extension 26150 { dir_key "ab" } }
  expect(Buffer.from(bytes).toString('hex')).toBe('0a0a0a00b2e20c040a026162');
});

it('gives requests and answers back as they were sent', () => {
  const request = { dir_name: '新 <b>"x"</b>', pdir_key: 'a1b2' };
  const head = { buss_type: 10001, zyvo_team_info: { team_uin: 2 ** 53 - 1 } };
  expect(decodeRequest('DiskDirCreate', encodeRequest('DiskDirCreate', request, head))).toEqual({
    head,
    request,
  });
  // `false` and 0 come back because they were set; the two lists that were left out come back
  // empty.
  const answer = { dir_list: [{ dir_key: 'ff', finish_flag: false, total_dir_count: 0 }] };
  expect(decodeAnswer('DiskDirBatchList', encodeAnswer('DiskDirBatchList', answer))).toEqual({
    dir_list: [{ ...answer.dir_list[0], dir_list: [], file_list: [] }],
  });
});

it('reads the start-up commands with the start-up descriptors alone', () => {
  // A command missing from the start-up descriptors would leave its key out of the result.
  const answer = new MessageCodec(preload).decode(
    encodeAnswer('DiskUserInfoGet', { main_dir_key: 'c0ffee', uin: 10001 }),
  );
  expect(answer.RspMsg_body).toEqual({
    '.zyvo.DiskUserInfoGetMsgRsp_body': { main_dir_key: 'c0ffee', uin: 10001 },
  });
});

it('names the field whose value has the wrong type', () => {
  expect(() => encodeRequest('LibDirPathGet', { dir_key: 5 as unknown as string })).toThrow(
    /dir_key/,
  );
});

// As a number, 2^53 + 1 would come back as 2^53, so these ids travel as texts, while `create_time`
// stays a number.
it('keeps every digit of ids beyond 2^53, and refuses what are none', () => {
  const ids = [String(2n ** 64n - 1n), String(2n ** 53n + 1n), '0'];
  const request = { task_id: ids };
  expect(decodeRequest('OdDelTaskItem', encodeRequest('OdDelTaskItem', request)).request).toEqual(
    request,
  );
  const answer = { task_list: ids.map((task_id) => ({ task_id, create_time: 7 })) };
  expect(decodeAnswer('OdGetTaskList', encodeAnswer('OdGetTaskList', answer))).toEqual(answer);
  const bytes = encodeAnswer('OdGetTaskList', answer);
  expect(new MessageCodec(preload).decode(bytes).RspMsg_body).toEqual({
    '.zyvo.OdGetTaskListMsgRsp_body': answer,
  });
  expect(() => encodeRequest('OdDelTaskItem', { task_id: ['1.5'] })).toThrow(/task_id/);
});
