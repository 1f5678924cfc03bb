import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { Outbox, VerifyCodes } from '.';
import { startMailServer } from './testing';

const mail = { to: ['lea@example.org'], subject: 'Hi\r\nTo: eve@example.org', text: 'the link' };

function outboxForTest(mailServer?: string): Outbox {
  const folder = mkdtempSync(join(tmpdir(), 'outbox-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const sender = () => 'zyvo@example.org';
  return new Outbox(join(folder, 'outbox'), { mailServer, sender, now: Date.now });
}

it('keeps a mail as a file whose subject can add no receiver', async () => {
  const outbox = outboxForTest();
  await outbox.sendMail(mail);
  await expect(outbox.sendMail({ ...mail, to: ['lea@example.org, eve'] })).rejects.toThrow();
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

  await outbox.sendMail(mail);
  expect(heard.filter((line) => line.startsWith('RCPT'))).toEqual(['RCPT TO:<lea@example.org>']);
  expect(heard).toContain('the link');
  expect(existsSync(outbox.folder)).toBe(false);
});

it('ends a code after ten minutes or five wrong tries, and sends one a minute', () => {
  let now = 0;
  const codes = new VerifyCodes(() => now);
  const guessed = codes.issue('a')!;
  const kept = codes.issue('b')!;
  for (let tries = 0; tries < 5; tries += 1) codes.check('a', 'wrong');
  expect([codes.check('a', guessed), codes.issue('a')]).toEqual([false, undefined]);

  now = 599_000;
  expect([codes.check('b', kept), codes.check('a', codes.issue('a')!)]).toEqual([true, true]);
  now = 600_000;
  expect(codes.check('b', kept)).toBe(false);
});
