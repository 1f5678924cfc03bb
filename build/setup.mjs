import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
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
import { delimiter, dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Runs before anything is installed, so it uses Node.js alone. */
export const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');

/** Installs the locked packages when they are missing or changed. */
export function installPackages() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    stop(`This needs Node.js 20.19 or newer; here is ${process.version}.`);
  }
  const modules = join(root, 'node_modules');
  // Linked packages are another copy's, and installing would take them from it.
  if (lstatSync(modules, { throwIfNoEntry: false })?.isSymbolicLink()) return;
  const lock = readFileSync(join(root, 'package-lock.json'));
  const digest = createHash('sha256').update(lock).update(process.version).digest('hex');
  const stamp = join(modules, '.installed');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === digest) return;
  console.log('Installing packages …');
  if (!run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])) {
    stop('The packages could not be installed. Is this machine online?');
  }
  writeFileSync(stamp, digest);
}

/** Debian's packages that give each program; fonts so that Chinese texts have their letters. */
const systemPackages = [
  { packageName: 'chromium', isThere: () => onPath('chromium') || onPath('google-chrome') },
  { packageName: 'xdg-utils', isThere: () => onPath('xdg-open') && onPath('xdg-mime') },
  { packageName: 'fonts-noto-cjk', isThere: hasChineseFont },
];

/** Installs what is missing where we may; else says what to install. `alsoNeeded`: further packages. */
export function installSystemPackages(alsoNeeded = []) {
  if (process.platform !== 'linux' || process.env.ZYVO_BROWSER) return;
  const missing = [...systemPackages, ...alsoNeeded]
    .filter(({ isThere }) => !isThere())
    .map(({ packageName }) => packageName);
  if (missing.length === 0) return;
  const names = missing.join(' ');
  if (process.getuid?.() === 0 && onPath('apt-get')) {
    console.log(`Installing ${names} …`);
    const quiet = { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
    run('apt-get', ['update', '-qq'], quiet);
    const install = ['install', '-y', '-qq', '--no-install-recommends', ...missing];
    if (run('apt-get', install, quiet)) return;
  }
  console.log(`Please install what is missing on this system: ${names}`);
}

/** Builds when a source is newer than the last build. */
export function buildWhenStale() {
  const stamp = join(root, 'out', 'package.json');
  const built = existsSync(stamp) ? statSync(stamp).mtimeMs : 0;
  const sources = ['app', 'build', 'companions', 'protocol', 'service', 'package.json'];
  if (sources.some((source) => newestChange(join(root, source)) >= built)) build();
}

export function build() {
  console.log('Building …');
  if (!run('npm', ['run', '--silent', 'build'])) stop('The build failed; the reason is above.');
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

export function onPath(program) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, program), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

function hasChineseFont() {
  if (!onPath('fc-list')) return existsSync('/usr/share/fonts/opentype/noto');
  return spawnSync('fc-list', [':lang=zh'], { encoding: 'utf8' }).stdout.trim() !== '';
}

function newestChange(path) {
  const facts = statSync(path);
  if (!facts.isDirectory()) return facts.mtimeMs;
  let newest = facts.mtimeMs;
  for (const entry of readdirSync(path)) newest = Math.max(newest, newestChange(join(path, entry)));
  return newest;
}
