/*
 * Plays the client's side of the safebox for tests: it encrypts a password under the service's
 * public key, sets up a safebox with known answers, and picks sent codes out of the files in the
 * service's outbox.
 */
import { constants, createHash, createPublicKey, publicEncrypt } from 'node:crypto';
import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { VerifyType } from '@protocol/verifyTypes';
import type { TestService, TestUser } from '../testing';

export const TEST_ANSWERS = [
  { ques_id: 101, step_id: 1, answer: '王老师' },
  { ques_id: 201, step_id: 2, answer: '杭州' },
];

/** As a client makes it. */
export async function safeKeyOf(user: TestUser, password: string, uin = user.tickets.uin) {
  const { public_key } = await user.command('SafeBoxPublicKeyGet', {});
  const key = createPublicKey({
    key: Buffer.from(public_key!, 'base64'),
    format: 'der',
    type: 'spki',
  });
  // The `uin` is hashed right behind the password, so one password gives another digest for each
  // `uin`.
  const digest = createHash('sha1').update(`${password}${uin}`).digest('hex');
  const record = JSON.stringify({ password: digest, uin: String(uin), time: '1700000000' });
  const padding = constants.RSA_PKCS1_PADDING;
  // This padding is random: two calls with the same password give different keys.
  return publicEncrypt({ key, padding }, Buffer.from(record)).toString('hex');
}

/** A safebox that `TEST_ANSWERS` recover. Answers a token, and the key of its top folder. */
export async function createSafebox(user: TestUser, password: string) {
  const { safe_token } = await user.command('SafeBoxPasswordSet', {
    safe_key: await safeKeyOf(user, password),
    safe_strategy: { verify_type: VerifyType.questions, items: TEST_ANSWERS },
  });
  // Asked after the password is set, as the folder's key is taken from the status.
  const { safe_box_dirkey } = await user.command('SafeBoxCheckStatus', {});
  return { safe_token: safe_token!, top: safe_box_dirkey! };
}

/** Takes the code for a phone or mailbox out of the outbox; throws while there is none. */
export function takeCode({ dataFolder }: TestService, receiver: string): string {
  const outbox = join(dataFolder, 'outbox');
  for (const name of readdirSync(outbox).filter((each) => each.endsWith('.txt'))) {
    const text = readFileSync(join(outbox, name), 'utf8');
    // The line's end belongs to the match, so a receiver that merely begins alike is passed over.
    if (!text.includes(`To: ${receiver}\n`)) continue;
    // Once removed, a message can't be taken twice.
    rmSync(join(outbox, name));
    return /验证码是 (\d{6})/.exec(text)![1];
  }
  throw new Error(`Nothing was sent to ${receiver}`);
}
