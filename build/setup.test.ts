/*
 * Runs copies of the set-up scripts in a throwaway project. `setup.mjs` takes the folder above its
 * own as the root, so a copy installs there and leaves the real packages alone. The cases put
 * small shell scripts for npm, apt-get or a browser into the project's `bin`, which is the whole
 * PATH of the processes they start, and judge by what those print.
 */
import { spawn, spawnSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { beforeEach, expect, it, onTestFinished } from 'vitest';

const root = fileURLToPath(new URL('..', import.meta.url));
let project: string;

beforeEach(() => {
  project = mkdtempSync(join(tmpdir(), 'set-up-'));
  onTestFinished(() => rmSync(project, { recursive: true }));
  for (const file of ['setup.mjs', 'systemPackages.mjs', 'nodeVersion.cjs']) copy(`build/${file}`);
  for (const file of ['app/shell/chromium/usableBrowser.mjs', 'base/ownSocket.mjs']) copy(file);
  write('package.json', '{}');
  write('package-lock.json', '{}');
  mkdirSync(join(project, 'bin'));
  for (const program of ['sh', 'mkdir'])
    symlinkSync(`/bin/${program}`, join(project, 'bin', program));
});

function copy(file: string): void {
  cpSync(join(root, file), join(project, file));
}

/**
 * The mode matters for what goes into `bin`: `onPath` finds only programs that may be executed. It
 * counts when a file is created, so one written again keeps it.
 */
function write(file: string, text: string): void {
  mkdirSync(dirname(join(project, file)), { recursive: true });
  writeFileSync(join(project, file), text, { mode: 0o755 });
}

/** What a step of the set-up says, where there are no programs but those in "bin". */
function setUp(step: string): string {
  const script = `const steps = await import('${project}/build/setup.mjs'); steps.${step}()`;
  return run('--input-type=module', '-e', `${script}; console.log('done')`);
}

/**
 * Puts all of stdout before stderr, whichever was written first, so the patterns below have to
 * expect progress before the reason of a failure.
 */
function run(...args: string[]): string {
  const options = { env: { PATH: join(project, 'bin') }, encoding: 'utf8' } as const;
  const { stdout, stderr } = spawnSync(process.execPath, args, options);
  return stdout + stderr;
}

it.each([
  ['leaves all as it is where a client runs', 'process.exit()', /^$/],
  ['goes on where none does', '', /needs npm/],
  ['goes on where the last build was cut short', 'import "./gone.js"', /needs npm/],
])('%s', (_what, handOver, said) => {
  copy('build/start.mjs');
  write('package.json', '{ "type": "module" }');
  write('out/handOver.js', handOver);
  expect(run(join(project, 'build/start.mjs'))).toMatch(said);
});

it('asks for npm where Node.js came without it', () => {
  expect(setUp('installPackages')).toMatch(/needs npm.*\n$/);
});

it('installs for a single script only where npm has not come to its end', () => {
  copy('build/packages.mjs');
  const prepare = () => run(join(project, 'build/packages.mjs'));
  expect(prepare()).toMatch(/needs npm/);
  // That the file exists is enough: `setUpPackages` then returns before it waits for its turn or
  // looks for npm.
  write('node_modules/.package-lock.json', '{}');
  expect(prepare()).toBe('');
});

it('installs anew until the database works, and after a change of what is wanted', () => {
  const database = 'node_modules/better-sqlite3/index.js';
  const install = (code: string) =>
    write('bin/npm', `#!/bin/sh\nmkdir -p ${dirname(database)}\necho '${code}' > ${database}\n`);
  install('throw new Error("no binary")');
  // The stamp is written only once the database has opened, so the second start finds none and
  // installs again, although the first one left a package folder behind.
  for (let start = 0; start < 2; start++) {
    expect(setUp('installPackages')).toMatch(/Installing packages[^]*has not built the database/);
  }
  install('module.exports = class {}');
  expect(setUp('installPackages')).toMatch(/Installing packages[^]*done/);
  expect(setUp('installPackages')).toBe('done\n');
  // Both package lists go into the digest, so the stamp no longer matches although the packages
  // are there.
  write('package.json', '{ "allowScripts": {} }');
  expect(setUp('installPackages')).toMatch(/Installing packages[^]*done/);
});

it('lets a second start wait for the first one, which installs for both', async () => {
  write('out/package.json', '{}');
  for (const folder of ['app', 'base', 'build', 'companions', 'protocol', 'service'])
    mkdirSync(join(project, folder), { recursive: true });
  const database = 'node_modules/better-sqlite3';
  const install = `mkdir -p ${database}; echo 'module.exports = class {}' > ${database}/index.js`;
  // For `ci` it halts at `read` until the test sends a line, as npm inherits the input of its
  // start. For the build it ends at once with success.
  write('bin/npm', `#!/bin/sh\necho npm "$@"; [ "$1" = ci ] || exit 0; read go; ${install}\n`);
  const start = () => {
    const script = `const { setUp } = await import('${project}/build/setup.mjs'); await setUp()`;
    const env = { PATH: join(project, 'bin') };
    const child = spawn(process.execPath, ['--input-type=module', '-e', script], { env });
    const heard = { text: '' };
    child.stdout.on('data', (text: Buffer) => (heard.text += text.toString()));
    const ended = new Promise((resolve) => child.once('close', resolve));
    onTestFinished(() => void child.kill());
    return { child, heard, ended };
  };
  const patience = { timeout: 20_000 };
  const first = start();
  // The first must be inside npm, and so hold the turn, before the second starts. Otherwise the
  // second could win it and halt at a `read` that nobody answers.
  await expect.poll(() => first.heard.text, patience).toContain('npm ci');
  const second = start();
  await expect.poll(() => second.heard.text, patience).toContain('Waiting for another start');
  first.child.stdin.end('go\n');
  expect(await Promise.all([first.ended, second.ended])).toEqual([0, 0]);
  expect(second.heard.text).not.toContain('Installing packages');
}, 60_000);

it.each([
  ['a link', () => symlinkSync('snap', join(project, 'bin/chromium'))],
  ['a script', () => write('bin/chromium-browser', '#!/bin/sh\nexec /snap/bin/chromium "$@"\n')],
])("doesn't take a snap for the browser, by %s, nor install it", (_way, lead) => {
  write('bin/snap', '#!/bin/sh\n');
  lead();
  write('bin/apt-cache', '#!/bin/sh\necho "Pre-Depends: debconf, snapd"\n');
  write('bin/apt-get', '#!/bin/sh\necho apt-get "$@"\n');
  // As root the step runs `apt-get`, which echoes its arguments here; otherwise it prints the
  // command to type. Both hold "apt-get install" and the names, so the checks fit either way.
  const said = setUp('installSystemPackages');
  expect(said).toContain('https://www.google.com/chrome');
  expect(said).toMatch(/apt-get install.* xclip/);
  expect(said).not.toMatch(/apt-get install.* chromium/);
});
