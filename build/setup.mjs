import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import {
  accessSync,
  constants,
  existsSync,
  lstatSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:net';
import { delimiter, dirname, join, resolve } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { browserNames, isUsableBrowser } from '../app/shell/chromium/usableBrowser.mjs';
import { isOwnSocket } from '../base/ownSocket.mjs';
import './nodeVersion.cjs';
import { systemPackages } from './systemPackages.mjs';

/** Runs before anything is installed, so it uses Node.js alone. */
export const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');

const INSTALL = 'ci --include=dev --include=optional --no-audit --no-fund --loglevel=error';

/**
 * Installs and builds what the client and the named groups of `systemPackages` lack. Whoever sees nothing
 * happen starts it again, and two would write to the same folders.
 */
export async function setUp(...groups) {
  const turn = await takeTurn();
  installPackages();
  installSystemPackages(...groups);
  buildWhenStale();
  turn.close();
}

/**
 * Installs the packages for a script that needs nothing else, where npm hasn't come to its end yet. `setUp` runs
 * such a script, too, and has its turn then.
 */
export async function setUpPackages() {
  if (existsSync(join(root, 'node_modules', '.package-lock.json'))) return;
  const turn = await takeTurn();
  installPackages();
  turn.close();
}

/**
 * The system takes this name back when the process ends, however it does. Others than Linux have none. A
 * stranger who holds it, seen again and again, installs nothing here.
 */
async function takeTurn() {
  const turn = createServer();
  const name = `set-up-${createHash('sha256').update(root).digest('hex')}`;
  const isTaken = () =>
    once(turn.listen(`\0${name}`), 'listening').then(
      () => false,
      ({ code }) => code === 'EADDRINUSE',
    );
  for (let looks = 0; await isTaken(); looks++) {
    if (looks > 5 && !isOwnSocket(`@${name}`)) break;
    if (looks === 0) console.log('Waiting for another start, which installs or builds …');
    await delay(200);
  }
  return turn;
}

/** Installs the locked packages when they are missing or changed. */
export function installPackages() {
  const modules = join(root, 'node_modules');
  // Linked packages are another copy's, and installing would take them from it.
  if (lstatSync(modules, { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const lists = ['package-lock.json', 'package.json'].map((name) => readFileSync(join(root, name)));
  const digest = createHash('sha256')
    .update(Buffer.concat(lists))
    .update(process.version)
    .update(INSTALL)
    .digest('hex');
  const stamp = join(modules, '.installed');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === digest) return;
  console.log('Installing packages …');
  if (!npm(INSTALL)) {
    stop('The packages could not be installed; the reason is above.');
  }
  const opening = "new (require('better-sqlite3'))(':memory:')";
  const opened = spawnSync(process.execPath, ['-e', opening], { cwd: root, encoding: 'utf8' });
  if (opened.status !== 0) {
    console.error(opened.stderr.match(/^\w*Error: .*(\n.*){0,2}/m)?.[0]);
    stop('npm has not built the database. Does "npm config get ignore-scripts" say "true"?');
  }
  writeFileSync(stamp, digest);
}

/**
 * Installs what the client and the named groups of `systemPackages` lack. Where we may not, it says
 * the one command that does.
 */
export function installSystemPackages(...groups) {
  if (process.platform !== 'linux') return;
  const wanted = ['client', ...groups].flatMap((group) => systemPackages[group]);
  const findMissing = () => wanted.filter((needed) => !isInstalled(needed));
  let missing = findMissing();
  const hasApt = onPath('apt-get');
  const mayInstall = missing.length > 0 && hasApt && process.getuid?.() === 0;
  const quiet = { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
  // A new system knows of no package before, nor that one is a snap.
  if (mayInstall) run('apt-get', ['update', '-qq'], quiet);
  const browser = missing.find((needed) => needed.browser);
  if (browser && hasBrowserAsSnap()) {
    console.log("This system's Chromium is a snap, which can't show the windows. Please install");
    console.log('Google Chrome instead: https://www.google.com/chrome');
    wanted.splice(wanted.indexOf(browser), 1);
    missing = findMissing();
  }
  const names = () => missing.map(({ name }) => name);
  if (mayInstall && missing.length > 0) {
    console.log(`Installing ${names().join(' ')} …`);
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...names()], quiet);
    missing = findMissing();
  }
  if (missing.length === 0) return;
  console.log('This system lacks:');
  for (const { name, use } of missing) console.log(`  ${name}, for ${use}`);
  console.log(
    hasApt
      ? `This installs it all:\n  sudo sh -c 'apt-get update && apt-get install -y ${names().join(' ')}'`
      : "Please install them with this system's package manager; these are Debian's names.",
  );
}

/** Builds when a source is newer than the last build. */
function buildWhenStale() {
  const stamp = join(root, 'out', 'package.json');
  const built = existsSync(stamp) ? statSync(stamp).mtimeMs : 0;
  const folders = [
    'app',
    'base',
    'build',
    'companions',
    'markdown',
    'protocol',
    'resting',
    'service',
  ];
  if ([...folders, 'package.json'].some((source) => newestChange(join(root, source)) >= built))
    build();
}

export function build() {
  console.log('Building …');
  if (!npm('run --silent build')) stop('The build failed; the reason is above.');
}

/** Answers whether it did its work. On Windows only a shell starts it; one of another system could end first. */
function npm(order) {
  if (!onPath('npm')) {
    stop('This needs npm, which comes with Node.js from https://nodejs.org or in a package "npm".');
  }
  // With a listener, Ctrl+C ends this only once npm has cleared up, which a new start must not meet.
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP'];
  const wait = () => {};
  for (const signal of signals) process.on(signal, wait);
  const hasWorked =
    process.platform === 'win32'
      ? run(`npm ${order}`, [], { shell: true })
      : run('npm', order.split(' '));
  for (const signal of signals) process.off(signal, wait);
  return hasWorked;
}

/** Answers whether the command did its work. */
function run(command, args, options = {}) {
  const { error, status } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options });
  if (error) console.error(`"${command}" can't be started: ${error.message}`);
  return status === 0;
}

function stop(reason) {
  console.error(reason);
  process.exit(1);
}

function onPath(program, isUsable = isExecutable) {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return folders.some((folder) => isUsable(join(folder, program)));
}

function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function isInstalled({ browser, programs, font, language }) {
  if (programs) return programs.every((program) => onPath(program));
  if (font) return Boolean(spawnSync('fc-list', [font], { encoding: 'utf8' }).stdout?.trim());
  if (language) return hasLanguage(language);
  if (!browser || process.env.ZYVO_BROWSER) return true;
  return browserNames.some((name) => onPath(name, isUsableBrowser));
}

/** Ubuntu's package only fetches the snap. */
function hasBrowserAsSnap() {
  const { stdout } = spawnSync('apt-cache', ['show', 'chromium-browser'], { encoding: 'utf8' });
  return /\bsnap/.test(stdout ?? '');
}

/** Asking tesseract would slow down every start, so its usual place is looked at first. */
function hasLanguage(language) {
  if (existsSync(`/usr/share/tesseract-ocr/5/tessdata/${language}.traineddata`)) return true;
  return spawnSync('tesseract', ['--list-langs'], { encoding: 'utf8' }).stdout?.includes(language);
}

function newestChange(path) {
  const facts = statSync(path);
  if (!facts.isDirectory()) return facts.mtimeMs;
  let newest = facts.mtimeMs;
  for (const entry of readdirSync(path)) newest = Math.max(newest, newestChange(join(path, entry)));
  return newest;
}
