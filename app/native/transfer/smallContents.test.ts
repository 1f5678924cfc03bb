/*
 * Runs `smallContents` with real files in a temporary folder and a road that each test replaces,
 * to see which contents go ahead and what `take` answers. An empty answer means that the content
 * has gone ahead, Base64 that it must travel with the announcement, and undefined that nothing is
 * to be announced.
 */
import { createHash, randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it, vi } from 'vitest';
import { fingerprint, type SmallFile } from '@base/digest';

/**
 * Two of these exceed the 64 KiB that go ahead at first, so the first part is a single file.
 */
const SIZE = 50_000;

let folder: string;
let files: Map<string, SmallFile>;
let sent: Uint8Array[];
let road: (contents: Uint8Array[]) => Promise<void>;
let smallContents: (typeof import('./smallContents'))['smallContents'];

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'small-contents-'));
  files = new Map(Array.from({ length: 12 }, (_, index) => makeFile(String(index))));
  sent = [];
  road = async (contents) => void sent.push(...contents);
  // The module keeps its files, its pace and its rest after a failure in variables, so each test
  // needs a fresh copy.
  vi.resetModules();
  ({ smallContents } = await import('./smallContents'));
  // Looks `road` up at each call, so that a test can change it midway.
  smallContents.setRoad((contents) => road(contents));
  return () => rmSync(folder, { recursive: true });
});

const read = () => {
  for (const [path, file] of files) smallContents.keep(path, file);
  smallContents.sendAhead([...files.keys()]);
};
const take = (path: string) => smallContents.take(path, files.get(path)!.sha1, SIZE);

it('sends no content twice, and little for which nobody comes', async () => {
  read();
  await vi.waitFor(() => expect(sent).not.toHaveLength(0));
  // The same files again: they already belong to a batch and must not go a second time.
  read();
  await new Promise(setImmediate);
  expect(sent.length).toBeLessThan(files.size / 2);
  // The last file is asked for first, and goes before those that wait ahead of it.
  const [last, ...others] = [...files.keys()].reverse();
  expect(await take(last!)).toBe('');
  expect(await Promise.all(others.map(take))).toEqual(others.map(() => ''));
  // The set compares the arrays themselves; together with the length it shows that each went
  // exactly once.
  expect(new Set(sent).size).toBe(files.size);
  expect(sent).toHaveLength(files.size);
});

it('lets contents go along with their announcements once the service hangs', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const hanging = vi.fn(() => new Promise<void>(() => {}));
  road = hanging;
  read();
  const taken = Promise.all([...files.keys()].map(take));
  // After five seconds the part counts as failed, and the rest that follows keeps the other files
  // from trying the road: one call in all.
  await vi.advanceTimersByTimeAsync(5000);
  vi.useRealTimers();
  const contents = [...files.values()].map(({ content }) => Buffer.from(content));
  expect(await taken).toEqual(contents.map((content) => content.toString('base64')));
  expect(hanging).toHaveBeenCalledTimes(1);
});

it('holds back the announcements of withdrawn files, until these are read again', async () => {
  let arrive = () => {};
  road = () => new Promise((resolve) => (arrive = resolve));
  read();
  const [waiting, coming, other] = files.keys();
  // The first file is in the part under way, the third waits for that part to end. The second
  // isn't asked for until it has been withdrawn.
  const announced = [waiting!, other!].map(take);
  await vi.waitFor(() => expect(arrive).toBeTypeOf('function'));
  for (const path of [waiting!, coming!]) smallContents.withdraw(path);
  // Only later parts take this road; the one under way still waits for `arrive`.
  road = () => Promise.resolve();
  arrive();
  expect(await Promise.all(announced)).toEqual([undefined, '']);
  expect(await take(coming!)).toBeUndefined();
  read();
  expect(await take(waiting!)).toBe('');
});

function makeFile(name: string): [string, SmallFile] {
  const path = join(folder, name);
  const content = new Uint8Array(randomBytes(SIZE));
  writeFileSync(path, content);
  const digest = (algorithm: string) => createHash(algorithm).update(content).digest('hex');
  const facts = { sha1: digest('sha1'), md5: digest('md5'), size: SIZE, modified: 0 };
  // Taken from the file on disk, because `take` compares it with a new `stat` and would otherwise
  // read the file again.
  return [path, { ...facts, fingerprint: fingerprint(statSync(path)), content }];
}
