import { spawn } from 'node:child_process';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/**
 * Opens the current version of an installed client. A new version that fails before it has proved
 * itself gives way to the one before it. This file outlives the versions, so it uses Node.js alone.
 */
const folder = dirname(fileURLToPath(import.meta.url));
const stateFile = join(folder, 'installation.json');
const settingsFile = join(folder, 'settings.json');
const MOST_UNPROVEN_STARTS = 3;

if (!process.env.ZYVO_SETTINGS && existsSync(settingsFile)) {
  process.env.ZYVO_SETTINGS = settingsFile;
}

const [option, ...paths] = process.argv.slice(2);
const code =
  option === '--send-paths'
    ? await run('companions/sendPaths.js', paths)
    : await openClient(process.argv.slice(2));
process.exit(code);

async function openClient(args) {
  const { current, isProven, starts } = readState();
  if (!isProven) {
    if (starts >= MOST_UNPROVEN_STARTS) fallBack();
    else change({ starts: starts + 1 });
  }
  const ended = await run('launcher.js', args);
  const state = readState();
  if (state.isProven || state.current !== current) return ended;
  if (ended === 0) change({ starts: 0 });
  else if (fallBack()) return run('launcher.js', args);
  return ended;
}

/** Answers whether there was a version to fall back to. */
function fallBack() {
  const { current, previous, broken } = readState();
  if (!previous || !existsSync(join(folder, 'versions', previous))) return false;
  console.error(`Version ${current} does not start; ${previous} is opened again`);
  const state = { current: previous, previous: null, isProven: true, starts: 0 };
  change({ ...state, broken: [...broken, current] });
  return true;
}

function run(program, args) {
  const script = join(folder, 'versions', readState().current, 'out', program);
  const child = spawn(process.execPath, [script, ...args], { stdio: 'inherit' });
  const pass = (signal) => child.kill(signal);
  process.on('SIGINT', pass).on('SIGTERM', pass);
  return new Promise((resolve) => {
    child.once('error', () => resolve(1));
    child.once('close', (exitCode) => {
      process.off('SIGINT', pass).off('SIGTERM', pass);
      resolve(exitCode ?? 1);
    });
  });
}

function readState() {
  return JSON.parse(readFileSync(stateFile, 'utf8'));
}

function change(changes) {
  writeFileSync(`${stateFile}.new`, JSON.stringify({ ...readState(), ...changes }, null, 2));
  renameSync(`${stateFile}.new`, stateFile);
}
