import { spawn, spawnSync } from 'node:child_process';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isFitting } from './fittingNode.mjs';

/**
 * Opens the current version of an installed client. A new version that fails before it has proved
 * itself gives way to the one before it. This file outlives the versions, so it uses Node.js alone, and any that
 * the system may have put in the place of the one by which the client was installed.
 */
const folder = dirname(fileURLToPath(import.meta.url));
const stateFile = join(folder, 'installation.json');
const settingsFile = join(folder, 'settings.json');
const MOST_UNPROVEN_STARTS = 3;
/** The user or the system ended the client. */
let isStopped = false;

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
  const { current, isProven, starts, opener } = readState();
  // A second start only brings the running client forward, so it says nothing about the version.
  if (isProven || isAlive(opener)) return run('launcher.js', args);
  const former = starts >= MOST_UNPROVEN_STARTS && fallBack();
  if (former) return run('launcher.js', args, former);
  change({ starts: starts + 1, opener: process.pid });
  const ended = await run('launcher.js', args);
  const state = readState();
  const hasFailed = ended !== 0 && !isStopped && !state.isProven && state.current === current;
  const next = hasFailed && fallBack();
  return next ? run('launcher.js', args, next) : ended;
}

function isAlive(pid) {
  try {
    return Boolean(pid) && process.kill(pid, 0);
  } catch {
    return false;
  }
}

/** Answers the version before, if there is one to fall back to. */
function fallBack() {
  const { current, previous, broken } = readState();
  if (!previous || !existsSync(join(folder, 'versions', previous))) return undefined;
  console.error(`Version ${current} does not start; ${previous} is opened again`);
  const state = { current: previous, previous: null, isProven: true, starts: 0 };
  change({ ...state, broken: [...broken, current] });
  return previous;
}

function run(program, args, version = readState().current) {
  const script = join(folder, 'versions', version, 'out', program);
  const node = nodeFor(version);
  if (!node) return Promise.resolve(1);
  const child = spawn(node, [script, ...args], { stdio: 'inherit' });
  const pass = (signal) => {
    isStopped = true;
    child.kill(signal);
  };
  process.on('SIGINT', pass).on('SIGTERM', pass);
  return new Promise((resolve) => {
    child.once('error', () => resolve(1));
    child.once('close', (exitCode) => {
      process.off('SIGINT', pass).off('SIGTERM', pass);
      resolve(exitCode ?? 1);
    });
  });
}

/** The one that runs this, or else the first on the path that fits. */
function nodeFor(version) {
  const manifest = join(folder, 'versions', version, 'package.json');
  const { node: needed } = existsSync(manifest) ? JSON.parse(readFileSync(manifest, 'utf8')) : {};
  if (!needed || isFitting(needed)) return process.execPath;
  const versionOf = (node) =>
    spawnSync(node, ['-p', 'process.versions.node'], { encoding: 'utf8' }).stdout ?? '';
  const found = (process.env.PATH ?? '')
    .split(delimiter)
    .map((place) => join(place, 'node'))
    .find((node) => isFitting(needed, versionOf(node)));
  if (!found) {
    const [line] = needed.split('.');
    console.error(
      `Version ${version} needs Node.js ${needed} or a later ${line}.x, from https://nodejs.org; here is ${process.version}.`,
    );
  }
  return found;
}

function readState() {
  return JSON.parse(readFileSync(stateFile, 'utf8'));
}

/** On a full disk the client opens without it. */
function change(changes) {
  const state = JSON.stringify({ ...readState(), ...changes }, null, 2);
  try {
    writeFileSync(`${stateFile}.new`, state, { flush: true });
    renameSync(`${stateFile}.new`, stateFile);
  } catch (error) {
    console.error('The installation could not be noted:', error);
  }
}
