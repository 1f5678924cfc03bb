/*
 * Runs the installer on a temporary data folder and then executes the script that it wrote, so a
 * real shell judges the quoting. The command lies in a folder whose name has blanks, a quote, a
 * percent sign and a dollar sign.
 */
import { execFile } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { installShellUploadMenu } from './shellUploadMenu';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "it's 100% $HOME "));
  mkdirSync(join(folder, 'bin'));
  writeFileSync(join(folder, 'bin', 'nautilus'), '');
});
afterEach(() => rmSync(folder, { recursive: true }));

it('adds an entry that runs the command, only to the file managers that are there', async () => {
  const command = join(folder, 'send paths.mjs');
  writeFileSync(command, 'console.log(process.argv.slice(2).join("|"))');
  const data = join(folder, 'data');
  const variables = { XDG_DATA_HOME: data, PATH: join(folder, 'bin') };
  await installShellUploadMenu([process.execPath, command], variables);
  // An empty file on PATH is enough to count as the program; the others are not found there.
  expect(readdirSync(data)).toEqual(['nautilus']);
  const script = join(data, 'nautilus', 'scripts', '上传到 Zyvo');
  const { stdout } = await promisify(execFile)(script, ['a b.txt', "c';d"]);
  expect(stdout).toBe("a b.txt|c';d\n");
});
