import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { FairTurns } from './fairTurns';

/** Works that go on until they are ended. */
function startTurns(places: number) {
  const turns = new FairTurns(places);
  const begun: { asker: string; end: () => void }[] = [];
  return {
    ask: (asker: string, signal?: AbortSignal) =>
      turns.run(asker, () => new Promise<void>((end) => begun.push({ asker, end })), signal),
    end: (place: number) => begun[place].end(),
    /** Who had their turns, in this order. */
    async order() {
      await nextTurn();
      return begun.map(({ asker }) => asker).join('');
    },
  };
}

it('keeps a place for each of the next who come, however much one asks for', async () => {
  const { ask, end, order } = startTurns(5);
  for (const asker of 'aaaaaabbbc') void ask(asker);
  expect(await order()).toBe('aaabc');
  void ask('d');
  end(0);
  expect(await order()).toBe('aaabcd');
  for (const place of [1, 2, 3]) end(place);
  expect(await order()).toBe('aaabcdab');
});

it('refuses what one asks for beyond all measure, and nothing of another', async () => {
  const { ask, order } = startTurns(2);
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
