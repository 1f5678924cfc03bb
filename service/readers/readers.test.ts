import { execFileSync, fork, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  closeSync,
  constants,
  mkdtempSync,
  openSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, it, onTestFinished, vi } from 'vitest';
import { workerScript } from '@base/worker';
import { archive } from '../seed/contents';
import { Readers } from '.';
import type { Limits } from './readings';

vi.setConfig({ testTimeout: 120_000 });

const folder = mkdtempSync(join(tmpdir(), 'readers-'));
afterAll(() => rmSync(folder, { recursive: true }));

function startReaders(limits: Partial<Limits> = { milliseconds: 100_000 }): Readers {
  const readers = new Readers(limits);
  onTestFinished(() => readers.close());
  return readers;
}

function fileOf(name: string, content: Buffer | string): string {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
}

/** Whoever opens it waits for ever. */
function endlessFile(name: string): string {
  execFileSync('mkfifo', [join(folder, name)]);
  return join(folder, name);
}

const plain = fileOf('plain', 'words');

it('ends a reading at its deadline', async () => {
  const readers = startReaders({ milliseconds: 100 });
  await expect(readers.read(1, 'documentText', endlessFile('late'), 'a.txt')).rejects.toMatchObject(
    {
      isExcessive: true,
    },
  );
});

it('ends a reading that takes too much memory, and goes on with the next', async () => {
  const create = { width: 9000, height: 9000, channels: 4, background: 'red' } as const;
  const bomb = fileOf('bomb', await sharp({ create }).png({ progressive: true }).toBuffer());
  const readers = startReaders({ milliseconds: 100_000, megabytes: 300 });
  await expect(readers.read(1, 'smallPicture', bomb, false, 64)).rejects.toMatchObject({
    isExcessive: true,
  });
  expect(await readers.read(1, 'documentText', plain, 'a.txt')).toBe('words');
});

it("keeps a reader for others while one space's files hang, and blames no file when it closes", async () => {
  const readers = startReaders();
  const endless = endlessFile('endless');
  const hanging = Array.from({ length: 6 }, () =>
    readers.read(1, 'documentText', endless, 'a.txt').catch((error: unknown) => error),
  );
  expect(await readers.read(2, 'documentText', plain, 'a.txt')).toBe('words');
  await readers.close();
  for (const error of await Promise.all(hanging)) expect(error).not.toHaveProperty('isExcessive');
});

it('leaves no program behind when its service is gone', async () => {
  const film = endlessFile('film');
  const { script, argv } = workerScript('reader');
  const reader = fork(script, [...argv, String(process.pid)], { execArgv: [], detached: true });
  reader.send({ name: 'smallPicture', values: [film, true, 64], limits: { megabytes: 1024 } });
  const patience = { timeout: 60_000, interval: 100 };
  // The pipe can be opened, and written to, only while the video tool reads it.
  const pipe = await vi.waitFor(
    () => openSync(film, constants.O_WRONLY | constants.O_NONBLOCK),
    patience,
  );
  onTestFinished(() => closeSync(pipe));
  reader.disconnect();
  await vi.waitFor(() => expect(() => writeSync(pipe, ' ')).toThrow('EPIPE'), patience);
});

it('leaves no reader behind that was just being started when the service was killed', async () => {
  const { script, argv } = workerScript('reader');
  const service = `
    require('node:child_process').fork(new URL(${JSON.stringify(script.href)}),
      [...${JSON.stringify(argv)}, String(process.pid)],
      { execArgv: [], detached: true, stdio: ['ignore', 'ignore', 'inherit', 'ipc'] });
    process.kill(process.pid, 'SIGKILL');`;
  const { stderr } = spawn(process.execPath, ['-e', service]);
  // The reader holds the other end of this pipe for as long as it lives.
  await once(stderr.resume(), 'end');
});

it('draws no drawing that calls itself a picture', async () => {
  const drawing = fileOf('a.jpg', '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>');
  await expect(startReaders().read(1, 'smallPicture', drawing, false, 64)).rejects.toMatchObject({
    isExcessive: false,
  });
});

it('unpacks only the beginning of a document that is mostly air', async () => {
  const air = Buffer.alloc(20 << 20, ' ');
  const slides = ['first', 'second', 'third'].map((word, index): [string, Buffer] => [
    `ppt/slides/slide${index}.xml`,
    Buffer.concat([Buffer.from(`<a:t>${word}</a:t></a:p>`), air]),
  ]);
  const bomb = fileOf('air', await archive(Object.fromEntries(slides)));
  expect(await startReaders().read(1, 'documentText', bomb, 'a.pptx')).toBe('first\nsecond\n');
});
