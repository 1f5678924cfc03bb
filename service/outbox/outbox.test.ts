/*
 * Tests what leaves the service and how much of it an account may cause. The first two tests use
 * an `Outbox` alone, once writing files and once handing mail to a small SMTP server. The last
 * runs a whole service, where mails, team invitations and verification codes draw on one daily
 * allowance, under a clock that the test moves.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { resultCodes } from '@protocol';
import { VerifyType } from '@protocol/verifyTypes';
import { addTeam } from '../teams/testing';
import { startTestService } from '../testing';
import { Outbox } from '.';
import { startMailServer } from './testing';

/**
 * Put into the head as it stands, this subject would start a second "To:" line.
 */
const mail = { to: ['lea@example.org'], subject: 'Hi\r\nTo: eve@example.org', text: 'the link' };

/**
 * `of` answers 0 each time, so a post for one receiver is within the limit of 1 however often it
 * is asked for.
 */
function outboxForTest(mailServer?: string): Outbox {
  const folder = mkdtempSync(join(tmpdir(), 'outbox-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const sender = () => 'zyvo@example.org';
  const counts = { of: () => 0, add() {} };
  const settings = { mailServer, mostADay: 1, counts, sender, now: Date.now };
  return new Outbox(join(folder, 'outbox'), settings);
}

it('keeps a mail as a file whose subject can add no receiver', async () => {
  const outbox = outboxForTest();
  // The allowance is checked when the post is made, so the two sends below do not count
  // separately.
  const post = outbox.postFor(1, 1);
  await post.sendMail(mail);
  // Two receivers in one string are no mail address. The refusal comes before writing, which is
  // why one file is expected below.
  await expect(post.sendMail({ ...mail, to: ['lea@example.org, eve'] })).rejects.toThrow();
  const texts = readdirSync(outbox.folder).map((name) =>
    readFileSync(join(outbox.folder, name), 'utf8'),
  );
  expect(texts).toEqual([
    'From: zyvo@example.org\nTo: lea@example.org\nSubject: Hi To: eve@example.org\n\nthe link\n',
  ]);
});

it('hands mail to the mail server where one is named', async () => {
  const { url, heard } = await startMailServer();
  const outbox = outboxForTest(url);

  await outbox.postFor(1, 1).sendMail(mail);
  expect(heard.filter((line) => line.startsWith('RCPT'))).toEqual(['RCPT TO:<lea@example.org>']);
  expect(heard).toContain('the link');
  // The folder is created with the first file, so its absence shows that the mail was not kept as
  // well.
  expect(existsSync(outbox.folder)).toBe(false);
});

it('counts mails, invitations and codes of an account together, and begins anew the next day', async () => {
  // Noon, and standing still until the test moves it, so that a run around midnight does not split
  // the counts over two days.
  let now = new Date().setHours(12);
  const service = await startTestService({ mostMailsADay: 5, now: () => now });
  onTestFinished(() => service.remove());
  const [user, other] = [await service.addUser('ann'), await service.addUser('bob')];
  const team = addTeam(service, 'team', user);
  const people = (count: number) => Array.from({ length: count }, (_, each) => `${each}@a.test`);
  const write = (count: number, by = user) =>
    by.command('KeshmailSendMail', {
      from_user: `${by.tickets.uin}@a.test`,
      to_user_list: people(count),
    });
  const invite = (count: number) =>
    user.command(
      'ZyvoTeamUserInvite',
      { invite_attr_info: { invite_type: 1 }, mail_addr_list: people(count) },
      team.head,
    );
  const sendCode = (verify_id: string) =>
    user.command('SafeBoxSendVerifyCode', { verify_type: VerifyType.phone, verify_id });
  const sent = () => readdirSync(join(service.dataFolder, 'outbox')).length;
  const refused = { ret: resultCodes.tooMuchSent };

  // Receivers are counted against the limit of 5: two and two make 4, two more would make 6 and
  // are refused without being counted. The code brings it to 5, after which even one more is too
  // many.
  await write(2);
  await invite(2);
  await expect(invite(2)).rejects.toMatchObject(refused);
  await sendCode('13800138000');
  await expect(sendCode('13900139000')).rejects.toMatchObject(refused);
  await expect(write(1)).rejects.toMatchObject(refused);
  // Five receivers were counted but four files written, as one message may have several receivers.
  // The refused attempts left none.
  expect(sent()).toBe(4);
  // The other account has its full allowance, untouched by what the first has used.
  await write(5, other);
  now += 24 * 3600 * 1000;
  await sendCode('13900139000');
});
