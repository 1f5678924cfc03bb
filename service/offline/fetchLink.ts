/*
 * Downloads one web address into a single file in the task's folder, then hands that file to the
 * intake for the drive. `receiveWhole` repeats `receive` until the content is complete, and
 * `receive` goes on from the bytes that already lie on the disk. What joins the tries, and later
 * runs of the same task, is the length of that file together with the name, size and version noted
 * in `task.state`. A `Refusal` ends the tries, while a dropped connection or a passing answer of
 * the host leads to another one.
 */
import { createWriteStream } from 'node:fs';
import { rm, stat, utimes } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { inSeconds } from '@base/fileDate';
import { resultCodes, resultText } from '@protocol';
import { checkSpace } from '../commands/access';
import { LARGEST_FILE } from '../commands/limits';
import { HostForbidden } from '../outside';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import { fittedName } from '../store/names';
import { checkDiskRoom } from '../transfer/diskRoom';
import { defaultFolder, mainFolder } from './defaultFolder';
import { nameOfAnswer } from './nameOfAnswer';
import type { Fetching, LinkOrder } from './orders';

type Link = Fetching<LinkOrder>;

const LONGEST_FETCH = 24 * 60 * 60 * 1000;
const MOST_TRIES = 4;
const REST = 500;
/** Bytes after which the room is looked at again. */
const STEP = 64 << 20;
const PAST_THE_END = 416;
/** What may have passed when the same address is asked again. */
const PASSING = [408, 425, 429];

/** Brings the content at a web address into the drive. */
export async function fetchLink(core: ServiceCore, task: Link): Promise<void> {
  // A run that comes after the result was noted must not fetch and store the content again.
  if (task.state?.result) return;
  const path = join(task.folder, 'content');
  await receiveWhole(core, task, path);
  task.keepsPlace = true;
  const { key: folderKey } = await task.store.commits.run(() => defaultFolder(task));
  const content = task.state!.content!;
  await core.intake.take(task, {
    path,
    folderKey,
    name: content.name,
    // The noted size is replaced by that of the stored file, and the result noted here is what
    // ends later runs early.
    alongside: ({ key: fileKey, size }) =>
      task.note({ ...task.state!, content: { ...content, size }, result: { folderKey, fileKey } }),
  });
}

/** A broken connection is taken up where it ended. Only tries that bring nothing are counted. */
async function receiveWhole(core: ServiceCore, task: Link, path: string): Promise<void> {
  // One deadline covers all tries and the rests between them, so a host that trickles bytes can't
  // hold the task for ever.
  const deadline = AbortSignal.timeout(LONGEST_FETCH);
  const signal = AbortSignal.any([task.signal, deadline]);
  for (let tries = 1; ; tries += 1) {
    const before = task.progress;
    try {
      return await receive(core, task, path, signal);
    } catch (error) {
      // The order matters: a refusal is final already, and a stop of the task itself must pass
      // unchanged before the deadline is looked at, as both abort the same signal.
      if (error instanceof Refusal || task.signal.aborted) throw error;
      if (error instanceof HostForbidden) throw new Refusal(resultCodes.hostNotPublic);
      if (deadline.aborted) throw new Refusal(resultCodes.fetchTooLong);
      if ((error as NodeJS.ErrnoException).code === 'ENOSPC')
        throw new Refusal(resultCodes.serviceDiskFull);
      // The try that brought bytes counts as the first of a new row. Without progress, the rests
      // are 500, 1000 and 1500 ms, and the fourth failure gives up.
      if (task.progress > before) tries = 1;
      if (tries >= MOST_TRIES) throw new Refusal(resultCodes.linkDead);
    }
    await wait(REST * tries, undefined, { signal });
  }
}

async function receive(
  { outside }: ServiceCore,
  task: Link,
  path: string,
  signal: AbortSignal,
): Promise<void> {
  const { size: knownSize, version } = task.state?.content ?? {};
  // The length of the file counts here, not `task.progress`, which runs ahead of what is written.
  // Without a version nothing proves that old bytes still fit, so the fetch starts from zero.
  const present = version ? await sizeOf(path) : 0;
  // An earlier run had received everything but did not get as far as the result; the host needn't
  // be asked again.
  if (present > 0 && present === knownSize) return;
  // Ranges and sizes are counted in stored bytes, so a compressed answer would not fit them.
  // `if-range` asks for the whole content if the version is no longer the same.
  const headers = {
    'accept-encoding': 'identity',
    ...(present > 0 && { range: `bytes=${present}-`, 'if-range': version }),
  };
  const { url, response } = await outside.get(task.input.url, { headers, signal });
  try {
    if (present > 0 && hasChanged(response, version!, present)) {
      task.progress = 0;
      await rm(path);
      throw new Error('The host has another content by now');
    }
    if (present > 0 && response.statusCode === PAST_THE_END) {
      // The connection broke after the last byte, and the host had not told how many there are.
      task.progress = present;
      task.note({ ...task.state!, content: { ...task.state!.content!, size: present } });
      return;
    }
    const start = startOf(response, present);
    // What lies there must never pass for a part of the version that is noted now.
    if (start === 0) await rm(path, { force: true });
    // Stays undefined when the host names no length; `measured` then checks the room as the bytes
    // come.
    const size = sizeOfWhole(response, start);
    const name = fittedName(nameOfAnswer(url, response.headers['content-disposition']));
    const content = { name, size, version: versionOf(response) };
    // Noted before the first byte is written, so that a broken connection leaves a version to go
    // on with.
    task.note({ count: 0, ahead: [], content });
    task.progress = start;
    checkFits(task, start, size ?? start);
    const target = createWriteStream(path, { flags: start > 0 ? 'a' : 'w', mode: 0o600 });
    await pipeline(response, (source) => measured(task, source, size), target);
    // A connection may also close in good order too early. The error leads to the next try, which
    // asks for the rest.
    if (size !== undefined && task.progress < size) throw new Error('The host sends only a part');
    const modified = Date.parse(response.headers['last-modified'] ?? '');
    if (modified) await utimes(path, new Date(), inSeconds(modified));
    // Now the size is known even if the host never told it, and a later run recognises the file as
    // complete.
    task.note({ count: 0, ahead: [], content: { ...content, size: task.progress } });
  } finally {
    response.destroy();
  }
}

/** Some hosts don't know `If-Range`, and answer with a part of whatever they have now. */
function hasChanged(
  { statusCode, headers }: IncomingMessage,
  version: string,
  present: number,
): boolean {
  // A version in quotes is an ETag, any other a date. A host that leaves the header out is taken
  // to have the same content.
  const current = headers[version.startsWith('"') ? 'etag' : 'last-modified'] ?? version;
  if (statusCode === 206) return current !== version;
  const isWhole = current === version && headers['content-range'] === `bytes */${present}`;
  return statusCode === PAST_THE_END && !isWhole;
}

/** The place in the content at which the answer begins. */
function startOf({ statusCode = 0, headers }: IncomingMessage, present: number): number {
  if (statusCode === 200) return 0;
  if (statusCode === 206 && headers['content-range']?.startsWith(`bytes ${present}-`))
    return present;
  // A 404 is refused at once, as is a part that begins at the wrong place. A 429 or 503 falls
  // through to the plain error and is tried again.
  if (statusCode < 500 && !PASSING.includes(statusCode)) {
    const text = `${resultText(resultCodes.linkDead)}（${statusCode}）`;
    throw new Refusal(resultCodes.linkDead, text);
  }
  throw new Error(`The host answers ${statusCode}`);
}

/** A host may answer with less than the rest that it was asked for. */
function sizeOfWhole({ statusCode, headers }: IncomingMessage, start: number): number | undefined {
  // `bytes 1000-1999/5000` gives 5000. If the total is `*`, the length of this answer is added to
  // the start: 1000 + 1000 = 2000.
  const [, whole] = /\/(\d+)$/.exec(headers['content-range'] ?? '') ?? [];
  if (statusCode === 206 && whole) return Number(whole);
  const length = headers['content-length'];
  return length === undefined ? undefined : start + Number(length);
}

/** Only a strong mark proves that two answers are parts of one content. */
function versionOf({ headers }: IncomingMessage): string | undefined {
  const { etag } = headers;
  return etag && !etag.startsWith('W/') ? etag : headers['last-modified'];
}

async function* measured(task: Link, source: AsyncIterable<Buffer>, size: number | undefined) {
  let checked = task.progress;
  for await (const chunk of source) {
    task.progress += chunk.length;
    if (task.progress >= checked + STEP) {
      checked = task.progress;
      // With an unknown size, room for another 64 MiB is asked for each time, so the disk is not
      // filled unnoticed.
      checkFits(task, checked, size ?? checked + STEP);
    }
    yield chunk;
  }
}

function checkFits(task: Link, present: number, size: number): void {
  if (size > LARGEST_FILE) throw new Refusal(resultCodes.fileTooLarge);
  // The drive is asked for the whole size, the disk only for what is still to come: 4000 when 1000
  // of 5000 bytes are present.
  checkSpace(task, mainFolder(task), size);
  checkDiskRoom(task.folder, size - present);
}

async function sizeOf(path: string): Promise<number> {
  return stat(path).then(
    ({ size }) => size,
    () => 0,
  );
}
