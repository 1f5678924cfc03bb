/*
 * Runs a copy of the starter as a process of its own in a temporary installation and judges it by
 * exit code, output and the state file it leaves. Version 1 is there before each test, with a
 * launcher that prints its number and arguments; the tests add version 2 and make it current.
 * Output that begins with 1 therefore means that the starter fell back.
 */
import { execFile } from 'node:child_process';
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';

let folder: string;
const stateFile = () => join(folder, 'installation.json');
const readState = () => JSON.parse(readFileSync(stateFile(), 'utf8')) as Record<string, unknown>;
/**
 * `broken` has to be a list, since the starter spreads it when it adds the version that failed.
 */
const untried = { previous: '1', isProven: false, starts: 0, broken: [] };

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'starter-'));
  // The starter imports the other file from its own folder, so it can't run without it.
  for (const file of ['starter.mjs', 'fittingNode.mjs']) {
    copyFileSync(fileURLToPath(new URL(file, import.meta.url)), join(folder, file));
  }
  addVersion('1', 'console.log("1", ...process.argv.slice(2))');
});
afterEach(() => rmSync(folder, { recursive: true }));

function addVersion(version: string, program: string): void {
  const out = join(folder, 'versions', version, 'out');
  mkdirSync(out, { recursive: true });
  writeFileSync(join(out, 'launcher.js'), program);
}

/**
 * Resolves for a failing exit too, because the code is part of the result. What the starter
 * reports on standard error isn't in `output`.
 */
function start(state: object, ...args: string[]): Promise<{ code: number; output: string }> {
  writeFileSync(stateFile(), JSON.stringify(state));
  return new Promise((resolve) => {
    const child = execFile(
      process.execPath,
      [join(folder, 'starter.mjs'), ...args],
      (_error, output) => resolve({ code: child.exitCode ?? -1, output: output.trim() }),
    );
  });
}

it('opens the version before a new one that does not start, and stays with it', async () => {
  addVersion('2', 'import "nowhere"');
  expect(await start({ ...untried, current: '2' }, 'a link')).toEqual({
    code: 0,
    output: '1 a link',
  });
  expect(readState()).toMatchObject({ current: '1', isProven: true, broken: ['2'] });
});

it('opens a version with the first Node.js on the path that fits it, and the one before where none does', async () => {
  addVersion('2', '');
  writeFileSync(join(folder, 'versions', '2', 'package.json'), '{ "node": "9999.2" }');
  const addNode = (place: string, version: string) => {
    mkdirSync(join(folder, place));
    // Answers `-p` with its version, as the starter asks for it, and otherwise tells which one was
    // chosen.
    const program = `#!/bin/sh\n[ "$1" = -p ] && echo ${version} || echo opened by ${version}\n`;
    writeFileSync(join(folder, place, 'node'), program, { mode: 0o755 });
  };
  // Version 2 needs 9999.2: 9999.1.9 has 1, which is too low, and 9999.10.0 has 10, which fits
  // because numbers are compared, not texts.
  addNode('old', '9999.1.9');
  addNode('fitting', '9999.10.0');
  const pathOf = (...places: string[]) => places.map((place) => join(folder, place)).join(':');
  onTestFinished(() => void vi.unstubAllEnvs());

  vi.stubEnv('PATH', pathOf('nowhere', 'old', 'fitting'));
  expect((await start({ ...untried, current: '2' })).output).toBe('opened by 9999.10.0');
  // Without a fitting Node.js `run` answers 1 and starts nothing, which counts as a failed start.
  vi.stubEnv('PATH', pathOf('old'));
  expect((await start({ ...untried, current: '2' })).output).toBe('1');
});

it('gives a new version up that hangs at every start', async () => {
  addVersion('2', '');
  // Three unproven starts are the limit, so version 2 isn't tried again; its empty launcher would
  // have printed nothing.
  const { output } = await start({ ...untried, current: '2', starts: 3 });
  expect(output).toBe('1');
});

it('opens a new version, or the one before it, though the disk is full', async () => {
  // The state can't be replaced now, so the fallback works only because `fallBack` hands the
  // former version to `run` directly.
  symlinkSync('/dev/full', `${stateFile()}.new`);
  addVersion('2', 'console.log(2)');
  expect((await start({ ...untried, current: '2' })).output).toBe('2');
  addVersion('2', 'import "nowhere"');
  expect((await start({ ...untried, current: '2' })).output).toBe('1');
});

it('takes a second start for what it is, however often the user clicks', async () => {
  addVersion('2', 'console.log(2)');
  // The test's own process is alive and so passes for the running client; otherwise 3 starts would
  // bring back version 1.
  const { output } = await start({ ...untried, current: '2', starts: 3, opener: process.pid });
  expect(output).toBe('2');
  expect(readState()).toMatchObject({ current: '2', starts: 3 });
});

it('keeps a version that has proved itself, whatever its end', async () => {
  addVersion('2', 'process.exit(5)');
  expect(await start({ ...untried, current: '2', isProven: true })).toEqual({
    code: 5,
    output: '',
  });
  expect(readState().current).toBe('2');
});
