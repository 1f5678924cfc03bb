import { execFile } from 'node:child_process';
import { access, readdir, readFile, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { within } from '@base/functions';
import { localPath } from '@base/localPath';
import { currentMounts, isWithin, serverAnswers } from '@base/mounts';

const runProgram = promisify(execFile);
const LONGEST_SEARCH = 10_000;
const DEEPEST_ON_SERVERS = 8;
/** Where the system mounts what holds nobody's folders. */
const OF_SYSTEM = /^\/(?:boot|dev|etc|nix|proc|run(?!\/media\/)|snap|sys|usr|var)?(?:\/|$)/;
/** A look would mount the first, and what the desktop's own programs show lies elsewhere. */
const NEVER_SEARCHED = /^(?:autofs|fuse\.(?:portal|gvfsd-fuse))$/;

/** A copy of the file where people drop things: in or around what they see of their folders and disks. */
export async function findNear(path: string): Promise<string | undefined> {
  const name = basename(path);
  const { disks, isNear } = mounts(path);
  const [shown, marked] = await Promise.all([
    import('./fileManagers')
      .then(({ shownByNautilus }) => shownByNautilus())
      .then(whereServersAnswer),
    bookmarks(),
  ]);
  const around = [homedir(), ...shown.flatMap(parentsOf), ...marked, ...disks].filter(isNear);
  const found = await findIn([...shown, ...around], name);
  if (found) return found;
  const inside = await Promise.all([...shown, homedir()].map(foldersIn));
  return findIn(inside.flat().filter(isNear), name);
}

/** A copy on another disk than the file's own, or on a server, if it is found in time. */
export async function searchDisks(
  path: string,
  isWanted: () => boolean,
): Promise<string | undefined> {
  const until = performance.now() + LONGEST_SEARCH;
  const isInTime = () => performance.now() < until && isWanted();
  const name = basename(path);
  const { disks, servers, isNear } = mounts(path);
  const searches = [
    searchOtherDisks(path, ['/tmp', homedir(), ...disks].filter(isNear), isNear, isInTime),
    ...servers.map((server) => searchServer(server, name, isInTime)),
  ];
  const found = searches.map((search) => search.then((copy) => copy ?? Promise.reject()));
  const first = Promise.any(found).catch(() => undefined);
  return within(first, LONGEST_SEARCH);
}

async function searchOtherDisks(
  path: string,
  places: string[],
  isNear: (path: string) => boolean,
  isInTime: () => boolean,
): Promise<string | undefined> {
  const { dev } = await stat(dirname(path));
  const unique = [...new Set(places)];
  const facts = await Promise.all(unique.map((place) => stat(place).catch(() => undefined)));
  let level = unique.filter((_, index) => facts[index] && facts[index].dev !== dev);
  while (level.length > 0) {
    const next: string[] = [];
    for (const folder of level) {
      if (!isInTime()) return undefined;
      const found = await findIn([folder], basename(path));
      if (found) return found;
      next.push(...(await foldersIn(folder)).filter(isNear));
    }
    level = next;
  }
  return undefined;
}

/**
 * Another program looks, level by level: a server that is away holds up whoever asks for its files, and
 * not even a killed program ends before it answers.
 */
async function searchServer(
  place: string,
  name: string,
  isInTime: () => boolean,
): Promise<string | undefined> {
  for (let depth = 1; depth <= DEEPEST_ON_SERVERS && isInTime(); depth++) {
    const level = ['-mindepth', `${depth}`, '-maxdepth', `${depth}`];
    const question = [place, ...level, '-name', name, '-print', '-quit'];
    const limits = { timeout: LONGEST_SEARCH, killSignal: 'SIGKILL' } as const;
    // Folders that it may not read count as a failure.
    const answer = runProgram('find', question, limits).catch(
      (error: { stdout?: string }) => error,
    );
    const found = (await answer).stdout?.trim();
    if (found) return found;
  }
  return undefined;
}

async function findIn(folders: string[], name: string): Promise<string | undefined> {
  const paths = folders.map((folder) => join(folder, name));
  const exist = await Promise.all(
    paths.map((path) =>
      access(path).then(
        () => true,
        () => false,
      ),
    ),
  );
  return paths[exist.indexOf(true)];
}

async function whereServersAnswer(folders: string[]): Promise<string[]> {
  const areThere = folders.map(async (folder) => (await serverAnswers(folder)) ?? true);
  const answers = await Promise.all(areThere);
  return folders.filter((_, index) => answers[index]);
}

async function foldersIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries.filter((each) => each.isDirectory()).map((each) => join(folder, each.name));
}

function parentsOf(folder: string): string[] {
  const parent = dirname(folder);
  return parent === folder ? [] : [parent, ...parentsOf(parent)];
}

/** What people have put into the side bar of their file manager. */
async function bookmarks(): Promise<string[]> {
  const file = join(homedir(), '.config/gtk-3.0/bookmarks');
  const lines = (await readFile(file, 'utf8').catch(() => '')).split('\n');
  return lines.flatMap((line) => localPath(line.split(' ')[0]!));
}

/**
 * Disks that people use, and whether a folder is near: a server that is away would hold everything up, and
 * so would a look at a place that is mounted only when somebody looks.
 */
function mounts(own: string) {
  const mounted = currentMounts();
  const far = mounted.filter(({ isFar, place }) => isFar && !isWithin(own, place));
  const isNear = (path: string) => !far.some(({ place }) => isWithin(path, place));
  const isOfPeople = (place: string) => !OF_SYSTEM.test(place);
  const searched = far.filter(({ type }) => !NEVER_SEARCHED.test(type));
  return {
    disks: mounted.map(({ place }) => place).filter((each) => isOfPeople(each) && isNear(each)),
    servers: searched.map(({ place }) => place).filter(isOfPeople),
    isNear,
  };
}
