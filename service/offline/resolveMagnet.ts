/*
 * Turns a magnet link into a torrent: aria2c, reaching the link's sources through a relay, saves
 * the torrent in a temporary folder, from where it is read and checked. One time limit covers the
 * wait for a turn and all the work.
 */
import { mkdir, mkdtemp, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { resultCodes } from '@protocol';
import type { Asker } from '../asker';
import { FairTurns } from '../fairTurns';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import type { Torrent } from './readTorrent';
import { runTorrentProgram } from './torrentProgram';
import { withRelay } from './torrentRelay';

/** Clients wait half a minute for an answer. */
const PATIENCE = 24_000;

/** Each takes a program and sockets of its own. */
const turns = new FairTurns(5);

/** Asks those who offer the link's content for its torrent. */
export async function resolveMagnet(
  core: ServiceCore,
  asker: Asker,
  link: string,
  folder: string,
): Promise<Torrent> {
  // Starts before the queue: after ten seconds of waiting, fourteen remain.
  const signal = AbortSignal.timeout(PATIENCE);
  try {
    return await turns.run(asker, () => resolveNow(core, asker, link, folder, signal), signal);
  } catch (error) {
    // Once time is up, any error counts as finding no source.
    throw signal.aborted ? new Refusal(resultCodes.torrentWithoutSource) : error;
  }
}

async function resolveNow(
  { readers, outside }: ServiceCore,
  asker: Asker,
  link: string,
  folder: string,
  signal: AbortSignal,
): Promise<Torrent> {
  const { infoHash, ...sources } = await readers.read(asker, 'magnetLink', link).catch(() => {
    throw new Refusal(resultCodes.magnetUnreadable);
  });
  // Its torrent comes from those who have it: web addresses have only the files.
  if (sources.trackers.length === 0) throw new Refusal(resultCodes.torrentWithoutTracker);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  // Runs at the same time need separate folders, since each writes an order file of the same name.
  const place = await mkdtemp(join(folder, 'magnet-'));
  try {
    await withRelay(outside, sources, (relay) =>
      runTorrentProgram({
        source: `magnet:?xt=urn:btih:${infoHash}`,
        folder: place,
        signal,
        options: [
          ['bt-tracker', relay.tracker],
          ['bt-metadata-only', true],
          ['bt-save-metadata', true],
        ],
      }),
    );
    // The name matches because the hash was checked to be lowercase hex.
    const bytes = await readFile(join(place, `${infoHash}.torrent`));
    const torrent = await readers.read(asker, 'torrent', bytes);
    if (torrent === 'unsafe') throw new Refusal(resultCodes.torrentPathUnsafe);
    // The link's sources replace those in the torrent.
    return { ...torrent, ...sources };
  } finally {
    // Also runs after failure or timeout.
    await rm(place, { recursive: true, force: true });
  }
}
