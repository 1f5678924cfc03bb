/*
 * Downloads the chosen files of a torrent with an outside program and then places them in the
 * drive. The program reaches the network through a relay that lives only as long as the download,
 * and it writes each file under its number in the torrent. `task.state` tells which files an
 * earlier run has placed, so that only the others are fetched. The target folder is looked up
 * before the download and once more after it.
 */
import { readdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { checkSpace, requireFolder } from '../commands/access';
import type { ServiceCore } from '../part';
import { checkDiskRoom } from '../transfer/diskRoom';
import { isPlaced } from '../transfer/placedEntries';
import { placeEntries } from '../transfer/placeEntries';
import { defaultFolder, mainFolder } from './defaultFolder';
import type { Fetching, TorrentOrder } from './orders';
import type { Torrent } from './readTorrent';
import { runTorrentProgram, type Option } from './torrentProgram';
import { withRelay } from './torrentRelay';

const TORRENT_FILE = 'torrent';
/** Seconds without a single byte after which a torrent is given up. */
const PATIENCE = 300;

/** Brings the chosen files of a torrent into the drive. */
export async function fetchTorrent(
  core: ServiceCore,
  task: Fetching<TorrentOrder>,
  torrent: Torrent,
): Promise<void> {
  const { files, size, newFolder, folderKey, batch } = task.input;
  if (task.state?.result) return;
  const entries = files.map((number) => {
    const { names } = torrent.files[number];
    return { kind: 'file' as const, number, names: newFolder ? [newFolder, ...names] : names };
  });
  // `isPlaced` goes by the position in the order, not by the number in the torrent: for files [4,
  // 7], file 7 has position 1.
  const missing = files.filter((_, index) => !isPlaced(task.state, index));
  // The default folder isn't made yet, so the main folder stands in for the space check.
  const target = folderKey ? requireFolder(task, 'add', folderKey) : mainFolder(task);
  const missingBytes = missing.reduce((sum, number) => sum + torrent.files[number].size, 0);
  checkSpace(task, target, missingBytes);
  checkDiskRoom(task.folder, missingBytes);
  if (missing.length > 0) await fetchFiles(core, task, torrent, missing);
  task.keepsPlace = true;

  // The download may have taken long: a chosen folder has to be there and open to the caller
  // still.
  const { key } = await task.store.commits.run(() =>
    folderKey ? requireFolder(task, 'add', folderKey) : defaultFolder(task),
  );
  await placeEntries(core, task, { folderKey: key, batch }, entries);
  const { top, latest = '' } = task.state!;
  // Only a single file comes without a new folder, though perhaps in one of the torrent's own.
  const file = newFolder ? undefined : task.store.files.byKey(latest);
  // Without a single file to point to, the result names the top folder noted while placing, or
  // else the target.
  const folder = file?.folder && task.store.folders.byId(file.folder);
  const result = folder
    ? { folderKey: folder.key, fileKey: latest }
    : { folderKey: top?.key ?? key };
  await task.store.commits.run(() => task.note({ ...task.state!, result }));
  task.progress = size;
}

async function fetchFiles(
  { outside }: ServiceCore,
  task: Fetching<TorrentOrder>,
  torrent: Torrent,
  numbers: number[],
): Promise<void> {
  const { folder, signal } = task;
  // The program's own notes of an earlier run may say more than has come to the disk.
  for (const name of await readdir(folder)) {
    // Names made of digits are content that the program can go on with; the old torrent file goes
    // too and is written anew.
    if (!/^\d+$/.test(name)) await rm(join(folder, name), { recursive: true });
  }
  await withRelay(outside, torrent, async (relay) => {
    await writeFile(join(folder, TORRENT_FILE), encodeTorrent(torrent.info, relay.webSeeds));
    // The program counts files from 1, but they are named from 0: numbers [0, 2] are selected as
    // `1,3` and written as `0` and `2`.
    await runTorrentProgram({
      source: TORRENT_FILE,
      folder,
      signal,
      onProgress: (part) => (task.progress = Math.floor(part * task.input.size)),
      options: [
        ['bt-tracker', relay.tracker],
        ['bt-stop-timeout', PATIENCE],
        ['select-file', numbers.map((number) => number + 1).join(',')],
        // No name in a torrent becomes a path.
        ...torrent.files.map((_, index): Option => ['index-out', `${index + 1}=${index}`]),
      ],
    });
  });
  // There is nothing to download for these, yet they have to lie under their numbers like the
  // others.
  const empty = numbers.filter((number) => torrent.files[number].size === 0);
  for (const number of empty) await writeFile(join(folder, String(number)), '');
}

/**
 * The info bytes go in unchanged, because a torrent is known by their hash. Keys of a bencoded
 * dictionary are sorted, so `info` precedes `url-list`. The lengths count characters, which holds
 * for seeds in plain ASCII.
 */
function encodeTorrent(info: string, webSeeds: string[]): Buffer {
  const seeds = webSeeds.map((seed) => `${seed.length}:${seed}`).join('');
  const rest = Buffer.from(`8:url-listl${seeds}ee`);
  return Buffer.concat([Buffer.from('d4:info'), Buffer.from(info, 'base64'), rest]);
}
