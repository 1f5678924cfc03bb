import { access, readdir, readFile, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { localPath } from '@base/localPath';
import { shownByNautilus } from './fileManagers';

const LONGEST_SEARCH = 10_000;
/** Where the system mounts what holds nobody's folders. */
const OF_SYSTEM = /^\/(?:boot|dev|etc|nix|proc|run(?!\/media\/)|snap|sys|usr|var)?(?:\/|$)/;
/** "server:/folder", "//server/folder", "user@server:" */
const ON_NETWORK = /^\/\/|^[^/]*:/;

/** A copy of the file where people drop things: in or around what they see of their folders and disks. */
export async function findNear(path: string): Promise<string | undefined> {
  const name = basename(path);
  const [shown, marked, { disks, isNear }] = await Promise.all([
    shownByNautilus(),
    bookmarks(),
    mounts(path),
  ]);
  const around = [homedir(), ...shown.flatMap(parentsOf), ...marked, ...disks].filter(isNear);
  const found = await findIn([...shown, ...around], name);
  if (found) return found;
  const inside = await Promise.all([...shown, homedir()].map(foldersIn));
  return findIn(inside.flat().filter(isNear), name);
}

/** A copy on another disk than the file's own, if it is found in time. */
export async function searchDisks(
  path: string,
  isWanted: () => boolean,
): Promise<string | undefined> {
  const until = Date.now() + LONGEST_SEARCH;
  const name = basename(path);
  const { dev } = await stat(dirname(path));
  const { disks, isNear } = await mounts(path);
  const places = [...new Set(['/tmp', homedir(), ...disks])].filter(isNear);
  const facts = await Promise.all(places.map((place) => stat(place).catch(() => undefined)));
  let level = places.filter((_, index) => facts[index] && facts[index].dev !== dev);
  while (level.length > 0) {
    const next: string[] = [];
    for (const folder of level) {
      if (Date.now() > until || !isWanted()) return undefined;
      const found = await findIn([folder], name);
      if (found) return found;
      next.push(...(await foldersIn(folder)).filter(isNear));
    }
    level = next;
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
async function mounts(own: string) {
  const table = await readFile('/proc/self/mounts', 'utf8').catch(() => '');
  const rows = table.split('\n').map((line) => line.split(' ').map(withBlanks));
  /** Of several at one place, the last is seen there. */
  const mounted = new Map(rows.map(([source = '', place = '', type]) => [place, { source, type }]));
  const places = [...mounted.keys()].filter(Boolean);
  const far = places.filter((place) => {
    const { source, type } = mounted.get(place)!;
    return (ON_NETWORK.test(source) || type === 'autofs') && !isWithin(own, place);
  });
  const isNear = (path: string) => !far.some((place) => isWithin(path, place));
  return { disks: places.filter((each) => !OF_SYSTEM.test(each) && isNear(each)), isNear };
}

function isWithin(path: string, folder: string): boolean {
  return `${path}/`.startsWith(`${folder}/`);
}

/** The table writes them as "\040". */
function withBlanks(text: string): string {
  return text.replace(/\\(\d{3})/g, (_, code: string) => String.fromCharCode(parseInt(code, 8)));
}
