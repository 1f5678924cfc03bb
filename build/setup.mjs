import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  accessSync,
  constants,
  existsSync,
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
  const lock = readFileSync(join(root, 'package-lock.json'));
  const digest = createHash('sha256').update(lock).update(process.version).digest('hex');
  const stamp = join(root, 'node_modules', '.installed');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === digest) return;
  console.log('Installing packages …');
  run('npm', ['ci', '--no-audit', '--no-fund']);
  writeFileSync(stamp, digest);
}

/** Debian's packages that give each program; fonts so that Chinese texts have their letters. */
const systemPackages = [
  { packageName: 'chromium', isThere: () => onPath('chromium') || onPath('google-chrome') },
  { packageName: 'xdg-utils', isThere: () => onPath('xdg-open') && onPath('xdg-mime') },
  { packageName: 'fonts-noto-cjk', isThere: hasChineseFont },
];

/** Installs what is missing where we may; else says what to install. */
export function installSystemPackages() {
  if (process.platform !== 'linux' || process.env.ZYVO_BROWSER) return;
  const missing = systemPackages.filter(({ isThere }) => !isThere()).map((one) => one.packageName);
  if (missing.length === 0) return;
  if (process.getuid?.() !== 0 || !onPath('apt-get')) {
    console.log(`Please install these packages: ${missing.join(' ')}`);
    return;
  }
  console.log(`Installing ${missing.join(' ')} …`);
  const quiet = { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
  run('apt-get', ['update', '-qq'], quiet);
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], quiet);
}

/** Builds when a source is newer than the last build. */
export function buildWhenStale() {
  const stamp = join(root, 'out', 'package.json');
  const built = existsSync(stamp) ? statSync(stamp).mtimeMs : 0;
  const sources = ['app', 'build', 'companions', 'protocol', 'service', 'package.json'];
  if (sources.every((source) => newestChange(join(root, source)) < built)) return;
  console.log('Building …');
  run('npm', ['run', '--silent', 'build']);
}

export function run(command, args, options = {}) {
  const result = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options });
  if (result.error) throw result.error;
  if (result.status !== 0) process.exit(result.status ?? 1);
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
