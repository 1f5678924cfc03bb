/*
 * Runs the readers as real processes on files that hang, swell or come to no end, and checks what
 * the asker is told. `isExcessive` is true where time or memory ran out, false where the content
 * itself was refused, and absent where the readers were closed. The files lie in one folder that
 * the tests share, among them named pipes and a program that takes the place of ffmpeg. Two tests
 * start the reader program without `Readers`, to see what remains once its service is gone.
 */
import { execFileSync, fork, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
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
import { pdfWithSlowPages } from '@tests/samples/pdfs';
import { archive } from '../seed/contents';
import { Readers } from '.';

vi.setConfig({ testTimeout: 120_000 });

const folder = mkdtempSync(join(tmpdir(), 'readers-'));
afterAll(() => rmSync(folder, { recursive: true }));

function startReaders(limits: { milliseconds?: number; megabytes?: number } = {}): Readers {
  // The time replaces each reading's own, such as 15 seconds for `documentText`, so a slow machine
  // fails no test that is about something else.
  const readers = new Readers({ milliseconds: 100_000, megabytes: 1000, ...limits });
  onTestFinished(() => readers.close());
  return readers;
}

function fileOf(name: string, content: Buffer | string): string {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
}

/** Whoever opens it waits for ever. */
function endlessFile(name: string): string {
  // Opening a named pipe for reading blocks until somebody opens it for writing, so only killing
  // the process ends such a reading.
  execFileSync('mkfifo', [join(folder, name)]);
  return join(folder, name);
}

/** In place of the video tool: it holds as many megabytes as the film's name says, until it is let go. */
function startGreedyTool(): () => void {
  const end = join(folder, 'end');
  // For film-250 it allocates 250 << 20 bytes. Filling them with ones makes the system really hand
  // out the memory, and the global keeps it from being collected. Once the file `end` exists, it
  // writes the dot as its picture.
  const program = `
    globalThis.held = Buffer.alloc(/film-(\\d+)/.exec(process.argv.join())[1] << 20, 1);
    const leave = () => process.stdout.write(Buffer.from('${dot.toString('base64')}', 'base64'));
    const look = () => (require('node:fs').existsSync('${end}') ? leave() : setTimeout(look, 20));
    look();`;
  fileOf('ffmpeg', `#!${process.execPath}\n${program}`);
  chmodSync(join(folder, 'ffmpeg'), 0o755);
  // The folder comes first, so this ffmpeg is found before an installed one. Readers inherit the
  // environment when they are forked, so this must precede the first reading.
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  return () => writeFileSync(end, '');
}

const film = (megabytes: number) => fileOf(`film-${megabytes}`, '0000ftypisom');
const plain = fileOf('plain', 'words');
const dot = await sharp({ create: { width: 1, height: 1, channels: 3, background: 'red' } })
  .png()
  .toBuffer();

it('ends a reading at its deadline', async () => {
  // The 100 milliseconds run from when the reader says that it has begun; loading its code does
  // not use them up.
  const readers = startReaders({ milliseconds: 100 });
  await expect(readers.read(1, 'documentText', endlessFile('late'))).rejects.toMatchObject({
    isExcessive: true,
  });
});

it('ends a reading that takes too much memory, and goes on with the next', async () => {
  // Decoded, this is 9000 × 9000 × 4 = 324,000,000 bytes, about 309 megabytes against the 300
  // allowed. Being interlaced, it cannot be decoded row by row in little memory.
  const create = { width: 9000, height: 9000, channels: 4, background: 'red' } as const;
  const bomb = fileOf('bomb', await sharp({ create }).png({ progressive: true }).toBuffer());
  const readers = startReaders({ milliseconds: 100_000, megabytes: 300 });
  await expect(readers.read(1, 'smallPicture', bomb, 64)).rejects.toMatchObject({
    isExcessive: true,
  });
  expect(await readers.read(1, 'documentText', plain)).toBe('words');
});

it('makes a small picture of a map that no window could draw', async () => {
  const raw = { width: 16_000, height: 14_000, channels: 1 } as const;
  const map = await sharp(Buffer.alloc(16_000 * 14_000), { raw })
    .toColourspace('b-w')
    .png({ compressionLevel: 1 })
    .toBuffer();
  // 16,000 by 14,000 shrinks by 250 to 64 by 56.
  const small = await startReaders().read(1, 'smallPicture', fileOf('map', map), 64);
  expect(await sharp(small).metadata()).toMatchObject({ width: 64, height: 56 });
});

it('counts the memory of the programs that a reading has started, and spares who holds less', async () => {
  const letGo = startGreedyTool();
  const readers = startReaders({ megabytes: 700 });
  const cover = (asker: number, megabytes: number) =>
    readers.read(asker, 'smallPicture', film(megabytes), 64);
  // One tool of 800 megabytes is over the limit of 700 by itself. It has to be gone before the
  // next ones are weighed.
  await expect(cover(1, 800)).rejects.toMatchObject({ isExcessive: true });
  // The tools hold 250 + 200 + 200 = 650 megabytes, and the processes' own memory brings that over
  // 700. Asker 1 holds about 400 in two readings, so one of those is ended, although asker 2 has
  // the largest single one.
  const largest = cover(2, 250);
  const others = [cover(1, 200), cover(1, 200)];
  await expect(Promise.race(others)).rejects.toMatchObject({ isExcessive: true });
  // Not before the rejection: tools that were let go earlier could finish without the limit being
  // met.
  letGo();
  await Promise.all([largest, Promise.any(others)]);
});

it('ends a reading that gets on, but comes to no end', async () => {
  // Its pages do get done, but progress does not put off the deadline of 4 seconds.
  const document = fileOf('slow.pdf', pdfWithSlowPages(5000));
  const readers = startReaders({ milliseconds: 4000 });
  const converted = join(folder, 'converted');
  await expect(readers.read(1, 'convertedPdf', document, 'docx', converted)).rejects.toMatchObject({
    isExcessive: true,
  });
});

it("keeps a reader for others while one space's files hang, and blames no file when it closes", async () => {
  const readers = startReaders();
  const endless = endlessFile('endless');
  // The errors are caught at once, since closing rejects these readings before anything awaits
  // them.
  const hanging = Array.from({ length: 6 }, () =>
    readers.read(1, 'documentText', endless).catch((error: unknown) => error),
  );
  expect(await readers.read(2, 'documentText', plain)).toBe('words');
  await readers.close();
  for (const error of await Promise.all(hanging)) expect(error).not.toHaveProperty('isExcessive');
});

it('leaves no program behind when its service is gone', async () => {
  const pipe = endlessFile('pipe');
  // `exec` puts cat in the shell's place, so the process that holds the pipe is the tool itself.
  fileOf('ffmpeg', `#!/bin/sh\nexec cat '${pipe}'`);
  chmodSync(join(folder, 'ffmpeg'), 0o755);
  const { script, argv } = workerScript('reader');
  // Detached, the reader leads a process group of its own, and that group is what it kills when it
  // ends.
  const reader = fork(script, [...argv, `${process.pid}`, '1000'], {
    execArgv: [],
    detached: true,
    env: { ...process.env, PATH: `${folder}:${process.env.PATH}` },
  });
  reader.send({ name: 'smallPicture', values: [film(0), 64] });
  const patience = { timeout: 60_000, interval: 100 };
  // The pipe can be opened, and written to, only while the program reads it.
  const end = await vi.waitFor(
    () => openSync(pipe, constants.O_WRONLY | constants.O_NONBLOCK),
    patience,
  );
  onTestFinished(() => closeSync(end));
  reader.disconnect();
  // Writing works while cat has the pipe open and fails with EPIPE once the last process that
  // reads it is gone.
  await vi.waitFor(() => expect(() => writeSync(end, ' ')).toThrow('EPIPE'), patience);
});

it('leaves no reader behind that was just being started when the service was killed', async () => {
  const { script, argv } = workerScript('reader');
  // The parent kills itself right after the fork, so the reader comes up with its service already
  // dead and has to notice that by itself.
  const service = `
    require('node:child_process').fork(new URL(${JSON.stringify(script.href)}),
      [...${JSON.stringify(argv)}, String(process.pid), '1000'],
      { execArgv: [], detached: true, stdio: ['ignore', 'ignore', 'inherit', 'ipc'] });
    process.kill(process.pid, 'SIGKILL');`;
  const { stderr } = spawn(process.execPath, ['-e', service]);
  // The reader holds the other end of this pipe for as long as it lives.
  await once(stderr.resume(), 'end');
});

it('draws no drawing that calls itself a picture', async () => {
  // The name says JPEG and the bytes say SVG; it is refused as unreadable content and not for its
  // size.
  const drawing = fileOf('a.jpg', '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>');
  await expect(startReaders().read(1, 'smallPicture', drawing, 64)).rejects.toMatchObject({
    isExcessive: false,
  });
});

it('unpacks only the beginning of a document that is mostly air', async () => {
  // 20 megabytes of spaces follow each word, 60 in all, which pack into very little. The text
  // stops after the second slide, so the third is never reached.
  const air = Buffer.alloc(20 << 20, ' ');
  const slides = ['first', 'second', 'third'].map((word, index): [string, Buffer] => [
    `ppt/slides/slide${index}.xml`,
    Buffer.concat([Buffer.from(`<a:t>${word}</a:t></a:p>`), air]),
  ]);
  const bomb = fileOf('air', await archive(Object.fromEntries(slides)));
  expect(await startReaders().read(1, 'documentText', bomb)).toBe('first\nsecond\n');
});
