import { execFile } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join, parse, resolve } from 'node:path';

/** "server:/folder", "//server/folder", "user@server:" */
const ON_NETWORK = /^\/\/|^[^/]*:/;
/** Programs that stand between a folder and nobody knows what, but for those that read a disk ("fuseblk"). */
const BY_PROGRAM = /^fuse(?:\.|$)/;

const PATIENCE = 5000;
/** So long a look at the mounts holds, and an answer for the folders beside it, in milliseconds. */
const FRESH = 1000;

export interface Mount {
  place: string;
  type: string;
  /** Whoever asks for its files waits for a server, perhaps for as long as that is away. */
  isFar: boolean;
}

/** Of the system's table. Of several at one place, the last is seen there. */
export function readMounts(table: string): Mount[] {
  const rows = table.split('\n').map((line) => line.split(' ').map(withBlanks));
  const mounts = rows.map(([source = '', place = '', type = '']): Mount => {
    const isFar = ON_NETWORK.test(source) || BY_PROGRAM.test(type) || type === 'autofs';
    return { place, type, isFar };
  });
  return [...new Map(mounts.map((mount) => [mount.place, mount])).values()].filter(
    ({ place }) => place,
  );
}

export function isWithin(path: string, folder: string): boolean {
  return folder === '/' || `${path}/`.startsWith(`${folder}/`);
}

let current: { mounts: Mount[]; until: number } | undefined;

export function currentMounts(): Mount[] {
  if (!current || Date.now() >= current.until) {
    current = { mounts: readMounts(readTable()), until: Date.now() + FRESH };
  }
  return current.mounts;
}

/** Where the disk or server is mounted on which the path lies. */
export function mountOf(path: string): string {
  return nearestTo(path)?.place ?? parse(resolve(path)).root;
}

/** Where the server is mounted on which the folder lies; nothing for one on this machine. */
export function serverOf(folder: string): string | undefined {
  const nearest = nearestTo(folder);
  return nearest?.isFar ? nearest.place : undefined;
}

function nearestTo(folder: string): Mount | undefined {
  const path = resolve(folder);
  const around = currentMounts().filter(({ place }) => isWithin(path, place));
  return around.sort((one, other) => other.place.length - one.place.length).at(0);
}

const questions = new Map<string, { answer: Promise<boolean>; until: number }>();

/**
 * Whether the server answers on which the folder lies; nothing for one on this machine. Another program
 * asks: this one would stand still until the server comes back.
 */
export function serverAnswers(folder: string): Promise<boolean> | undefined {
  const server = serverOf(folder);
  if (!server) return undefined;
  const known = questions.get(server);
  if (known && Date.now() < known.until) return known.answer;
  const question = { answer: ask(folder), until: Infinity };
  questions.set(server, question);
  void question.answer.then(() => (question.until = Date.now() + FRESH));
  return question.answer;
}

function ask(folder: string): Promise<boolean> {
  return new Promise((tell) => {
    // Only of a name that nobody has asked for yet, the system has no answer of its own.
    const unknown = join(folder, `.${randomBytes(8).toString('hex')}`);
    const program = execFile('stat', [unknown], () => tell(true));
    setTimeout(() => {
      tell(false);
      program.kill('SIGKILL');
    }, PATIENCE).unref();
  });
}

function readTable(): string {
  try {
    return readFileSync('/proc/self/mounts', 'utf8');
  } catch {
    return '';
  }
}

/** The table writes them as "\040". */
function withBlanks(text: string): string {
  return text.replace(/\\(\d{3})/g, (_, code: string) => String.fromCharCode(parseInt(code, 8)));
}
