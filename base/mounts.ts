import { execFile } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { lstatSync, readFileSync, readlinkSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, parse, resolve, sep } from 'node:path';
import { Turns } from './turns';

/** "server:/folder", "//server/folder", "user@server:" */
const ON_NETWORK = /^\/\/|^[^/]*:/;
/** Programs that stand between a folder and nobody knows what, but for those that read a disk ("fuseblk"). */
const BY_PROGRAM = /^fuse(?:\.|$)/;

/** Milliseconds: disks that rest take their time to turn again. */
const PATIENCE = 10_000;
/** So long a look at the mounts holds, and an answer for the folders beside it, in milliseconds. */
const FRESH = 1000;
/** The system follows no more in one path either. */
const MOST_LINKS = 40;

/** Of this process's few threads for files, the calls to one server may hold so many. */
const CALLS_AT_ONCE = 2;

/** The text reaches the user. */
export class ServerAwayError extends Error {
  static readonly code = -8007;
  static readonly text = '文件夹所在的服务器没有应答';
  readonly code = ServerAwayError.code;
  /** As windows know it. */
  readonly ret = ServerAwayError.code;

  constructor() {
    super(ServerAwayError.text);
  }
}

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
  return folder === '/' || path === folder || path.startsWith(`${folder}/`);
}

interface Table {
  mounts: Mount[];
  far: Mount[];
  /** Folders that were asked for, and where they lie. */
  folders: Map<string, string>;
  until: number;
}

let current: Table | undefined;

function currentTable(): Table {
  if (!current || performance.now() >= current.until) {
    const mounts = readMounts(readTable());
    const far = mounts.filter(({ isFar }) => isFar);
    current = { mounts, far, folders: new Map(), until: performance.now() + FRESH };
  }
  return current;
}

export function currentMounts(): Mount[] {
  return currentTable().mounts;
}

/** Where the disk or server is mounted on which the path lies. */
export function mountOf(path: string): string {
  return nearestTo(withoutLinks(path))?.place ?? parse(resolve(path)).root;
}

/** Where the server is mounted on which the path lies; nothing for one on this machine. */
export function serverOf(path: string): string | undefined {
  // Every small file comes this way.
  const { far } = currentTable();
  if (far.length === 0) return undefined;
  const place = withoutLinks(path);
  const nearest = far.some((mount) => isWithin(place, mount.place)) ? nearestTo(place) : undefined;
  return nearest?.isFar ? nearest.place : undefined;
}

function nearestTo(path: string): Mount | undefined {
  const around = currentMounts().filter(({ place }) => isWithin(path, place));
  return around.sort((one, other) => other.place.length - one.place.length).at(0);
}

/** Where the path leads to. Links on a server stay as they are: nobody is asked who might be away. */
export function withoutLinks(path: string): string {
  const whole = resolve(path);
  const { root } = parse(whole);
  const { folders } = currentTable();
  const folder = dirname(whole);
  const place = folders.get(folder) ?? follow(root, folder.slice(root.length).split(sep));
  folders.set(folder, place);
  return follow(place, [basename(whole)]);
}

function follow(start: string, names: string[]): string {
  const { far } = currentTable();
  const ahead = [...names];
  let place = start;
  for (let links = 0; ahead.length > 0;) {
    place = join(place, ahead.shift()!);
    if (far.some((mount) => isWithin(place, mount.place))) return join(place, ...ahead);
    const target = links < MOST_LINKS ? targetOf(place) : undefined;
    if (target === undefined) continue;
    links += 1;
    place = isAbsolute(target) ? parse(target).root : dirname(place);
    ahead.unshift(...target.split(sep));
  }
  return place;
}

function targetOf(path: string): string | undefined {
  try {
    const isLink = lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink();
    return isLink ? readlinkSync(path) : undefined;
  } catch {
    return undefined;
  }
}

const questions = new Map<string, { answer: Promise<boolean>; until: number }>();

/**
 * Whether the server answers on which the path lies; nothing for one on this machine. Another program
 * asks: this one would stand still until the server comes back.
 */
export function serverAnswers(path: string): Promise<boolean> | undefined {
  const server = serverOf(path);
  if (!server) return undefined;
  const known = questions.get(server);
  if (known && performance.now() < known.until) return known.answer;
  const question = { answer: ask(withoutLinks(path)), until: Infinity };
  questions.set(server, question);
  void question.answer.then(() => (question.until = performance.now() + FRESH));
  return question.answer;
}

/** The servers mounted below the folder that don't answer: nobody is to look into them. */
export async function serversAway(folder: string): Promise<string[]> {
  const place = withoutLinks(folder);
  const below = currentTable().far.filter((mount) => isWithin(mount.place, place));
  const isAway = async (mount: Mount) => (await serverAnswers(mount.place)) === false;
  const answers = await Promise.all(below.map(isAway));
  return below.filter((_, index) => answers[index]).map((mount) => mount.place);
}

const calls = new Map<string, Turns>();

/**
 * Carries out calls of the system for a path that may lie on a server. They are given up when that is
 * away, or goes away meanwhile, and those that stand still leave threads for everything else.
 */
export function callFor<Result>(path: string, call: () => Promise<Result>): Promise<Result> {
  const server = serverOf(path);
  return server ? callAt(server, call) : call();
}

async function callAt<Result>(server: string, call: () => Promise<Result>): Promise<Result> {
  if ((await serverAnswers(server)) === false) throw new ServerAwayError();
  const turns = calls.get(server) ?? new Turns(CALLS_AT_ONCE);
  calls.set(server, turns);
  let watch: NodeJS.Timeout | undefined;
  const away = new Promise<never>((_, reject) => {
    const look = async () => {
      if ((await serverAnswers(server)) !== false) return;
      // Those that stand still may do so for good, though the server comes back.
      if (calls.get(server) === turns) calls.delete(server);
      reject(new ServerAwayError());
    };
    watch = setInterval(() => void look(), PATIENCE);
  });
  try {
    return await Promise.race([turns.run(call), away]);
  } finally {
    clearInterval(watch);
  }
}

function ask(path: string): Promise<boolean> {
  return new Promise((tell) => {
    // Only of a name that nobody has asked for yet, the system has no answer of its own. What lies at
    // the path may be a file or a folder.
    const unknown = `.${randomBytes(8).toString('hex')}`;
    const program = execFile('stat', [join(dirname(path), unknown), join(path, unknown)], () =>
      tell(true),
    );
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
