/*
 * Checks against a running service that a command sent again under the same request id gets its
 * first answer and isn't carried out twice. `send` chooses the id itself, while `user.command`
 * serves for setup and for looking at the outcome. Service, users and clock are shared by all
 * tests, which therefore depend on their order: the first one counts all files of its user, and
 * the second moves the time forward for those after it.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import {
  commandNumbers,
  decodeAnswer,
  encodeRequest,
  type CommandMessages,
  type CommandName,
} from '@protocol';
import { createSafebox, safeKeyOf } from '../safebox/testing';
import { post, startTestService, type TestService, type TestUser } from '../testing';

const MIB = 1 << 20;

let service: TestService;
let user: TestUser;
let other: TestUser;
/**
 * The service reads this variable as its clock, so a test lets time pass by adding to it.
 */
let time = Date.now();

beforeAll(async () => {
  service = await startTestService({ now: () => time });
  [user, other] = [await service.addUser('mira'), await service.addUser('bo')];
});
afterAll(() => service.remove());

async function send<Name extends CommandName>(
  { authorization }: TestUser,
  id: string,
  name: Name,
  request: CommandMessages[Name]['request'],
) {
  const address = `${service.address}/command/${commandNumbers[name]}`;
  const headers = { authorization, 'x-request-id': id };
  const answer = await post(address, encodeRequest(name, request), headers);
  // A refusal fails the test right here, so the callers need not look at the code.
  expect(answer.headers['x-ret']).toBe('0');
  return decodeAnswer(name, answer.body);
}

it('lets a repetition wait for the command that is under way', async () => {
  const file_list = Array.from({ length: 500 }, (_, name) => ({
    file_id: service.addFile(user.mainFolder, `${name}`).key,
  }));
  const copy = { file_list, dst_pdir_key: user.mainFolder };
  const id = randomUUID();
  // Sent without waiting for one another, so that the later ones can arrive while the first is
  // still copying.
  const answers = await Promise.all(
    [1, 2, 3].map(() => send(user, id, 'DiskDirFileBatchCopy', copy)),
  );
  expect(answers[0].file_list).toHaveLength(500);
  expect(answers.slice(1)).toEqual([answers[0], answers[0]]);
  // 500 originals and 500 copies. Had all three been carried out, there would be 2000.
  expect(await user.command('DiskUserInfoGet', {})).toMatchObject({ file_total: 1000 });
});

it('keeps the answers of an account apart, for a day, and within their room', async () => {
  // Both users send `first`, which shows that an id counts only together with its account.
  const [first, own] = [randomUUID(), randomUUID()];
  // Each clip that is carried out makes a new key, so an equal key means a kept answer and a
  // different one a new run.
  const clip = (who: TestUser, id: string) => {
    const dir_list = [{ dir_key: who.mainFolder }];
    return send(who, id, 'ClipBoardTrans', { dir_list }).then(({ trans_key }) => trans_key);
  };
  const keys = [await clip(user, first), await clip(other, first), await clip(user, own)];
  expect(new Set(keys).size).toBe(3);
  const keysNow = async () => [
    await clip(user, first),
    await clip(other, first),
    await clip(user, own),
  ];
  expect(await keysNow()).toEqual(keys);

  const { answers, database } = service.store;
  const flood = { isAnswer: true, content: Buffer.alloc(MIB) };
  // Puts 40 answers of 1 MiB into one account's room. The older ones must give way, so less than
  // 17 MiB remain and the answer to `first` is lost, while the other account keeps its own.
  for (let round = 0; round < 40; round += 1) answers.keep(user.tickets.uin, `${round}`, flood);
  const size = database.prepare('SELECT sum(length(content)) FROM answers').pluck();
  expect(size.get()).toBeLessThan(17 * MIB);
  expect(await clip(other, first)).toBe(keys[1]);
  expect(await clip(user, first)).not.toBe(keys[0]);

  // 25 hours, just past the day for which answers are kept.
  time += 25 * 3_600_000;
  expect(await clip(other, first)).not.toBe(keys[1]);
  // The one row is the answer just kept anew; those of the other account have expired with the
  // rest.
  expect(database.prepare('SELECT count(*) FROM answers').pluck().get()).toBe(1);
});

it('stores no answer that the database alone would tell', async () => {
  const { share_key } = await user.command('ZyvoShareAddV2', {
    file_list: [{ file_id: service.addFile(user.mainFolder, 'a').key }],
  });
  const request = { share_key, zyvo_share_auth_info: { pass_word: 'Qx7w9Z' } };
  const answer = await send(user, randomUUID(), 'ZyvoShareModify', request);
  // Makes sure that the password is part of the answer; otherwise its absence from the stored rows
  // would prove nothing.
  expect(JSON.stringify(answer)).toContain('Qx7w9Z');
  const rows = service.store.database.prepare('SELECT content FROM answers').pluck().all();
  expect(Buffer.concat(rows as Buffer[]).includes('Qx7w9Z')).toBe(false);
});

it('changes the password of a safebox once, although the service ends right after that', async () => {
  await createSafebox(other, 'first');
  const old_safe_key = await safeKeyOf(other, 'first');
  // Both keys are made before the spy is set, as the setup may still need commits.
  const change = { old_safe_key, new_safe_key: await safeKeyOf(other, 'second') };
  // Nothing is stored any more but what the command's own commit holds.
  const ended = vi.spyOn(service.store.commits, 'run').mockRejectedValue(new Error('it has ended'));
  onTestFinished(() => ended.mockRestore());
  const id = randomUUID();
  await send(other, id, 'SafeBoxPasswordMod', change);
  // Succeeds only from the kept answer: carried out again, the change would start from a password
  // that is no longer the current one.
  await send(other, id, 'SafeBoxPasswordMod', change);
});
