/*
 * Checks in which order `FairTurns` lets askers begin. `startTurns` notes each beginning as a
 * letter, and the place of a letter in that string is also the number by which `end` finishes the
 * work. A work that begins anew is noted again and gets a new number.
 */
import { setImmediate as nextTurn, setTimeout as delay } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { FairTurns } from './fairTurns';

/** Works that go on until they are ended, or have to give way. */
function startTurns(places: number, moment?: number) {
  const turns = new FairTurns(places, moment);
  const begun: { asker: string; end: () => void }[] = [];
  const work = (asker: string, giveWay: AbortSignal) =>
    new Promise<void>((end, reject) => {
      begun.push({ asker, end });
      giveWay.addEventListener('abort', () => reject(new Error('stopped')));
    });
  return {
    ask: (asker: string, signal?: AbortSignal) =>
      turns.run(asker, (giveWay) => work(asker, giveWay), signal),
    end: (place: number) => begun[place].end(),
    /** Who had their turns, in this order. */
    async order() {
      // A turn is granted through promises, so their reactions must run before the list is read.
      await nextTurn();
      return begun.map(({ asker }) => asker).join('');
    },
  };
}

it('keeps a place for each of the next who come, however much one asks for', async () => {
  const { ask, end, order } = startTurns(5);
  for (const asker of 'aaaaaabbbc') void ask(asker);
  // Each needs fewer running than places are free: a's third has 2 < 3, but its fourth would need
  // 3 < 2. Then b gets one with 0 < 2 and c the last with 0 < 1.
  expect(await order()).toBe('aaabc');
  void ask('d');
  end(0);
  expect(await order()).toBe('aaabcd');
  for (const place of [1, 2, 3]) end(place);
  // Once both of its works have ended, a has none running and begins one; b does likewise. The
  // fifth place stays free, since 1 < 1 fails for both.
  expect(await order()).toBe('aaabcdab');
});

it('refuses what one asks for beyond all measure, and nothing of another', async () => {
  const { ask, order } = startTurns(2);
  // The first runs and 1000 wait, so the 1002nd is the first to be refused.
  const asked = Array.from({ length: 1002 }, () => ask('a'));
  await expect(asked.at(-1)).rejects.toMatchObject({ status: 503 });
  void ask('b');
  expect(await order()).toBe('ab');
});

it('lets those go who no longer want to wait', async () => {
  const { ask, end, order } = startTurns(1);
  void ask('a');
  const leaving = new AbortController();
  const left = ask('b', leaving.signal);
  void ask('c');
  leaving.abort(new Error('gone'));
  await expect(left).rejects.toThrow('gone');
  end(0);
  expect(await order()).toBe('ac');
});

it('has long works give way to the first one of somebody else, and begins them anew later', async () => {
  const { ask, end, order } = startTurns(4, 100);
  const long = [...'aabc'].map((asker) => ask(asker));
  expect(await order()).toBe('aabc');
  void ask('d');
  // Of the four, a has the most running, so its first work gives way once it has lasted 100
  // milliseconds and the next look comes.
  await expect.poll(order).toBe('aabcd');
  void ask('e');
  await expect.poll(order).toBe('aabcde');
  // Those that have given way wait for a free place.
  await delay(500);
  end(4);
  expect(await order()).toBe('aabcdea');
  end(5);
  end(3);
  // With one place free, a's second work would need 1 < 1; only the second end makes it 1 < 2.
  expect(await order()).toBe('aabcdeaa');
  for (const place of [2, 6, 7]) end(place);
  // The promises of the works that gave way are still the first ones, and they settle only now.
  await Promise.all(long);
});
