/*
 * Plays through the safebox's password, tokens, recovery methods and verification codes against a
 * running test service whose clock stands still until a test moves `now`. Each test gets a new
 * service with one user. The helpers read `user` when they are called, so signing in again and
 * assigning it is enough to switch them to the new session. Within a test the order of calls
 * matters, because guesses, codes and tokens add up.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { resultCodes, type SafeStrategy } from '@protocol';
import { VerifyType } from '@protocol/verifyTypes';
import { startTestService, type TestService, type TestUser } from '../testing';
import { createSafebox, safeKeyOf, takeCode, TEST_ANSWERS } from './testing';

const PHONE = '13800138000';
const DAY = 24 * 60 * 60 * 1000;
const byQuestions = { verify_type: VerifyType.questions, items: TEST_ANSWERS };
const wrongAnswers = [TEST_ANSWERS[0], { ...TEST_ANSWERS[1], answer: '苏州' }];

let service: TestService;
let user: TestUser;
let now: number;

beforeEach(async () => {
  // Noon keeps the steps of seconds and minutes within one day, so that a day's count of guesses
  // can't start anew in the middle of a test.
  now = new Date().setHours(12);
  service = await startTestService({ now: () => now });
  user = await service.addUser('mira');
});
afterEach(() => service.remove());

const refused = (request: Promise<unknown>, ret: number) =>
  expect(request).rejects.toMatchObject({ ret });
const verify = async (password: string) =>
  user.command('SafeBoxPasswordVerify', { safe_key: await safeKeyOf(user, password) });
const setPassword = async (password: string, safe_strategy: SafeStrategy) =>
  user.command('SafeBoxPasswordSet', { safe_key: await safeKeyOf(user, password), safe_strategy });
const renew = (local_safe_token?: string, by = user) =>
  by.command('SafeBoxRefreshToken', { local_safe_token });

/**
 * The result serves two ends: as a method to be stored, and as proof for a reset. Each call has a
 * code sent, and is refused while an unused one for that number is too recent.
 */
async function byPhone(verify_id = PHONE): Promise<SafeStrategy> {
  const verify_type = VerifyType.phone;
  await user.command('SafeBoxSendVerifyCode', { verify_type, verify_id });
  return { verify_type, phone_item: { verify_id, verify_code: takeCode(service, verify_id) } };
}

it('answers every kind of wrong key alike, and counts each', async () => {
  await createSafebox(user, 'right');
  const keys = [
    await safeKeyOf(user, 'wrong'),
    await safeKeyOf(user, 'right', user.tickets.uin + 1),
    '00'.repeat(255) + '07',
    'ff'.repeat(256),
    'no hex',
    '',
  ];
  // The six keys leave 9, 8, 7, 6, 5 and 4 tries.
  for (const [tries, safe_key] of keys.entries()) {
    const answer = await user.command('SafeBoxPasswordVerify', { safe_key });
    expect(answer).toEqual({ is_correct: false, fail_retry_count: 9 - tries });
  }
  // The right password gives all tries back: the next wrong one leaves 9 again, not 3.
  expect(await verify('right')).toMatchObject({ is_correct: true });
  expect(await verify('wrong')).toMatchObject({ fail_retry_count: 9 });
});

it('allows ten guesses a day, by whatever command, also when they come at once', async () => {
  await createSafebox(user, 'right');
  const safe_key = await safeKeyOf(user, 'wrong');
  const wrongly = { ...byQuestions, items: wrongAnswers };
  const guesses = [1, 2, 3].flatMap(() => [
    user.command('SafeBoxPasswordVerify', { safe_key }),
    user.command('SafeBoxVerifySafeQuestion', { items: wrongAnswers }),
    user.command('SafeBoxPasswordMod', { old_safe_key: safe_key, new_safe_key: safe_key }),
    user.command('SafeBoxSetSafeStrategy', { safe_key, safe_strategy: wrongly }),
    user.command('SafeBoxPasswordSet', { safe_key, safe_strategy: wrongly }),
  ]);
  // Refusals become plain codes, so that `Promise.all` waits for all fifteen. A wrong password in
  // `SafeBoxPasswordVerify` is no refusal, but an answer, and gives 0.
  const codes = await Promise.all(
    guesses.map((guess) =>
      guess.then(
        () => 0,
        ({ ret }) => ret,
      ),
    ),
  );
  // Three rounds of five commands make 15 guesses: ten are judged, and the other five find the
  // safebox locked.
  expect(codes.filter((code) => code === resultCodes.safeboxLocked)).toHaveLength(5);
  await refused(verify('right'), resultCodes.safeboxLocked);
  await refused(setPassword('other', byQuestions), resultCodes.safeboxLocked);
  await refused(user.command('SafeBoxCheckStatus', {}), resultCodes.safeboxLocked);

  now += DAY;
  user = await service.signInUser('mira');
  expect(await verify('right')).toMatchObject({ is_correct: true });
});

it('keeps a token for five minutes and for its own session, which alone outlives a new password', async () => {
  const { safe_token } = await createSafebox(user, 'first');
  const old_safe_key = await safeKeyOf(user, 'first');
  const elsewhere = await service.signInUser('mira');
  await refused(renew(safe_token, elsewhere), resultCodes.safeTokenEnded);
  // One second short of the 300 that a token lasts, so the first one can still be renewed below.
  now += 299_000;
  const opened = await elsewhere.command('SafeBoxPasswordVerify', { safe_key: old_safe_key });
  const new_safe_key = await safeKeyOf(user, 'second');
  await user.command('SafeBoxPasswordMod', { old_safe_key, new_safe_key });
  // This token was issued a moment ago, so it is the new password that ended it, not its age.
  await refused(renew(opened.safe_token, elsewhere), resultCodes.safeTokenEnded);
  const { refresh_safe_token } = await renew(safe_token);
  // The first token is now 309 seconds old and has ended; the one it was renewed into is 10
  // seconds old.
  now += 10_000;
  await refused(renew(safe_token), resultCodes.safeTokenEnded);
  await renew(refresh_safe_token);
  expect([(await verify('first')).is_correct, (await verify('second')).is_correct]).toEqual([
    false,
    true,
  ]);
});

it('resets only by a stored method, with a code that counts once, and ends lock and tokens', async () => {
  const { safe_token } = await setPassword('first', await byPhone());
  await refused(setPassword('thief', await byPhone('13900139000')), resultCodes.wrongVerifyCode);
  await refused(setPassword('thief', byQuestions), resultCodes.wrongAnswers);
  await refused(setPassword('thief', {}), resultCodes.badRequest);
  // Nine wrong passwords alone would leave one try. The lock after them shows that a refused reset
  // above has counted as well.
  await Promise.all(Array.from({ length: 9 }, () => verify('wrong')));
  await refused(verify('first'), resultCodes.safeboxLocked);

  // The clock hasn't moved since the first code, but that one is used up, so another can be sent.
  // While this one is open, the same number in other spellings gets none.
  const proof = await byPhone();
  for (const written of ['138-0013 8000', '+86 138 0013 8000', '0086-13800138000']) {
    await refused(byPhone(written), resultCodes.verifyCodeTooSoon);
  }
  // Checking a code doesn't use it up: the same proof still resets the password below, and only
  // then is it spent.
  await user.command('SafeBoxCheckVerifyCode', {
    ...proof.phone_item,
    verify_type: VerifyType.phone,
  });
  await setPassword('second', proof);
  await refused(setPassword('thief', proof), resultCodes.wrongVerifyCode);
  // A reset ends even the token of the session that made it, unlike a change with the old
  // password.
  await refused(renew(safe_token), resultCodes.safeTokenEnded);
  expect(await verify('second')).toMatchObject({ is_correct: true });
});

it('ends a code after ten minutes, and lets nobody guess more than ten of them a day', async () => {
  await setPassword('first', await byPhone());
  const guess = (code: string) =>
    user.command('SafeBoxCheckVerifyCode', { verify_type: VerifyType.phone, verify_code: code });
  now += 60_000;
  const { phone_item } = await byPhone();
  // At 599 seconds the code still counts, and one second later its ten minutes are over.
  now += 599_000;
  await guess(phone_item!.verify_code!);
  now += 1000;
  await refused(guess(phone_item!.verify_code!), resultCodes.wrongVerifyCode);

  let right = '';
  // Two codes with five wrong guesses each use up the day's ten. The minute after each round lets
  // the next code be sent, as the last one is still unused.
  for (let codes = 0; codes < 2; codes += 1) {
    right = (await byPhone()).phone_item!.verify_code!;
    const wrong = Array.from({ length: 5 }, () => guess('wrong'));
    await Promise.all(wrong.map((each) => refused(each, resultCodes.wrongVerifyCode)));
    now += 60_000;
  }
  await refused(guess(right), resultCodes.tooManyTries);
  await refused(byPhone(), resultCodes.tooManyTries);
  // Guesses at codes have a count of their own and don't lock the safebox for its password.
  expect(await verify('first')).toMatchObject({ is_correct: true });
  now += DAY;
  user = await service.signInUser('mira');
  await guess((await byPhone()).phone_item!.verify_code!);
});

it('takes the independent password for recovery methods only while there is no safebox', async () => {
  const pwd_md5 = 'a'.repeat(32);
  await user.command('PwdAdd', { pwd_md5 });
  const { pwd_token } = await user.command('PwdVerify', { pwd_md5, is_get_pwd_token: true });
  const keep = (safe_key: string | undefined, safe_strategy: SafeStrategy) =>
    user.command('SafeBoxSetSafeStrategy', { safe_key, safe_strategy });
  await refused(keep('guessed', byQuestions), resultCodes.notAllowed);
  await keep(pwd_token, await byPhone());

  await createSafebox(user, 'first');
  // The token that was good enough before is now judged as a safebox password, and is a wrong one.
  await refused(keep(pwd_token, await byPhone('13900139000')), resultCodes.wrongSafeboxPassword);
  // Both methods are kept, the phone from before the safebox and the questions, but neither the
  // code nor the answers are given back.
  expect((await user.command('SafeBoxGetSafeStrategy', {})).safe_strategy).toEqual({
    phone_item: { verify_id: PHONE },
    items: TEST_ANSWERS.map(({ ques_id, step_id }) => ({ ques_id, step_id })),
  });
});
