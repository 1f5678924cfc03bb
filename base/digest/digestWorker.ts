/*
 * Works in a thread of its own and digests files for many jobs side by side, in short turns.
 * Messages only put work in place: small files wait in a list, longer passes in a map by job id. A
 * planned turn takes from the list, moves the passes on and posts the gathered events as one
 * batch. Reads are synchronous and share one buffer, so its bytes must be digested or copied
 * before the next read. A failing job reports under its id and leaves the others running.
 */
import { hash } from 'node:crypto';
import { closeSync, readSync } from 'node:fs';
import { openPort } from '../worker/port';
import { DigestError, DigestPass, fingerprintOf, open } from './filePass';
import type { DigestEvent, DigestRequest, FilePass } from './messages';

const READ_SIZE = 1 << 20;
/** Requests are looked at again after this many milliseconds of work. */
const TURN = 10;
const PROGRESS_INTERVAL = 200;

type FileRequest = Extract<DigestRequest, { type: 'file' }>;

const port = openPort<DigestRequest, DigestEvent>();
const buffer = Buffer.allocUnsafeSlow(READ_SIZE);
const files: FileRequest[] = [];
const passes = new Map<number, DigestPass>();
const reported = new Map<number, number>();
let events: DigestEvent[] = [];
let isTurnPlanned = false;

port.on('message', (requests: DigestRequest[]) => {
  for (const request of requests) take(request);
  // Needed even without new work: a pass that could not be opened has left its failure in the
  // events, and only a turn posts them.
  planTurn();
});

function take(request: DigestRequest): void {
  const { id } = request;
  if (request.type === 'file') files.push(request);
  if (request.type === 'pass') {
    attempt(id, () => {
      const pass = new DigestPass(
        request.path,
        request.algorithms,
        request.blockSize,
        request.growsTo,
      );
      passes.set(id, pass);
    });
  }
  if (request.type === 'advance') {
    const pass = passes.get(id);
    // Keeps the highest mark, so a lower figure can't pull the limit back behind bytes already
    // processed.
    if (pass) pass.available = Math.max(pass.available, request.available);
  }
  if (request.type === 'drop') {
    const waiting = files.findIndex((file) => file.id === id);
    if (waiting >= 0) files.splice(waiting, 1);
    drop(id);
  }
}

function planTurn(): void {
  if (isTurnPlanned) return;
  isTurnPlanned = true;
  // Lets messages in between turns, so a drop or an advance is heard while a long file is being
  // read.
  setImmediate(turn);
}

/** A part of the work for everyone who waits: one slow or huge file holds up nobody. */
function turn(): void {
  isTurnPlanned = false;
  const end = performance.now() + TURN;
  while (files.length > 0 && performance.now() < end) digestFile(files.shift()!);
  for (const [id, pass] of passes) attempt(id, () => advance(id, pass));
  if (events.length > 0) port.postMessage(events, contentsOf(events));
  events = [];
  // A growing pass that has caught up plans nothing; the next advance message wakes it.
  if (files.length > 0 || [...passes.values()].some((pass) => pass.hasWork)) planTurn();
}

/** They move to whoever asked, without a copy. */
function contentsOf(sent: DigestEvent[]): ArrayBuffer[] {
  return sent.flatMap((event) => ('done' in event && event.done.content?.buffer) || []);
}

function advance(id: number, pass: DigestPass): void {
  const end = performance.now() + TURN;
  while (pass.hasWork && performance.now() < end) pass.step(buffer);
  if (pass.isDone) {
    events.push({ id, done: pass.finish() });
    drop(id);
    return;
  }
  const now = performance.now();
  if (now - (reported.get(id) ?? 0) < PROGRESS_INTERVAL) return;
  reported.set(id, now);
  events.push({ id, processed: pass.processed });
}

/** A file that fits into the buffer is read and digested in one go. */
function digestFile({ id, path, blockSize, withContent }: FileRequest): void {
  attempt(id, () => {
    const done = digestSmallFile(path, blockSize, withContent);
    events.push(done ? { id, done } : { id, isLarge: true });
  });
}

function digestSmallFile(
  path: string,
  blockSize: number,
  withContent?: boolean,
): FilePass | undefined {
  const descriptor = open(path);
  try {
    const { size, modified, fingerprint } = fingerprintOf(descriptor);
    // With blocks of 1 MiB, a file of 1 MiB is digested here; one a byte longer goes back as
    // large.
    if (size > Math.min(blockSize, READ_SIZE)) return undefined;
    const read = readSync(descriptor, buffer, 0, READ_SIZE, 0);
    if (read !== size) throw new DigestError('changed');
    const bytes = buffer.subarray(0, read);
    const digest = hash('sha1', bytes);
    // The file is at most one block long, so one digest serves as both.
    const pass = { digests: [digest], blocks: size > 0 ? [digest] : [], size, fingerprint };
    if (!withContent) return pass;
    pass.digests.push(hash('md5', bytes));
    // A copy with memory of its own: posting transfers it, and a view would take the shared buffer
    // along.
    return { ...pass, modified, content: new Uint8Array(bytes) };
  } finally {
    closeSync(descriptor);
  }
}

function attempt(id: number, work: () => void): void {
  try {
    work();
  } catch (error) {
    drop(id);
    events.push({ id, failed: error instanceof DigestError ? error.reason : 'unreadable' });
  }
}

function drop(id: number): void {
  passes.get(id)?.close();
  passes.delete(id);
  reported.delete(id);
}
