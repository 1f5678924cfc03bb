/*
 * Plays the part of the page against a PageRoad, sending it JSON texts and checking what comes
 * back or reaches its callbacks. Most tests share openRoad, which offers one account as the only
 * root and announces one visit; its ask speaks for that visit unless given another. The order test
 * builds its own road instead and joins it to a real outbox, so that both ends of the counting are
 * tried together. Random steps come from a seeded generator, so a failure can be repeated.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createOutbox } from '../page/outbox';
import { shareMembers } from '../remote/reachable';
import { PageRoad } from './pageRoad';

class Account {
  readonly name = 'Ann';
  /**
   * Its value is also in the list of secrets, so an answer that leaks this field or the result of
   * reveal_ fails the random test.
   */
  private readonly password_ = 'secret';
  friends = { list: [1] };

  greet(): string {
    return `Hello ${this.name}`;
  }

  reveal_(): string {
    return this.password_;
  }

  /**
   * Calls the listener before it returns, so two calls in one turn give two deliveries in that
   * turn.
   */
  call(listener: (text: string) => void): void {
    listener(this.name);
  }
}

/**
 * The last of them is part of the text of every built-in function, and would show that one had
 * been turned into a string.
 */
const secrets = ['secret', 'process', 'native code'];

function openRoad(account: object = new Account()) {
  const note = vi.fn();
  const evaluate = vi.fn();
  const road = new PageRoad({
    roots: new Map([['account', () => account]]),
    ask: () => undefined,
    note,
    evaluate,
    failed: () => {},
  });
  const visit = road.announceVisit();
  const ask = (question: unknown, from = visit): Record<string, never> =>
    JSON.parse(road.answer(JSON.stringify({ visit: from, question })));
  return { road, visit, note, evaluate, ask };
}

test('only a document that the shell has answered is heard, and only until the next one speaks', () => {
  const { road, visit, ask } = openRoad();
  const get = { kind: 'get', name: 'account' };
  const refusal = { error: expect.anything() };
  for (const stranger of ['', 'guessed']) expect(ask(get, stranger)).toEqual(refusal);
  // Three visits are now waiting, in this order: visit, lost, next. The first question below takes
  // visit off the list and leaves the other two.
  const [lost, next] = [road.announceVisit(), road.announceVisit()];
  const { id } = ask(get).value!;
  const greet = { kind: 'call', id, member: 'greet', args: [] };
  expect(ask(greet)).toEqual({ value: 'Hello Ann' });
  // When next speaks, begin drops all that was announced up to it. So lost is refused from here on
  // although it never spoke, and visit because it is no longer the current one.
  expect(ask(get, next)).toHaveProperty('value');
  for (const former of [visit, lost]) expect(ask(get, former)).toEqual(refusal);
});

// Values that aren't strings matter too: as a property key, ['greet'] turns into 'greet', and an
// object whose toString can't be called throws.
test.each([
  'reveal_',
  'password_',
  '__proto__',
  'constructor',
  'toString',
  '__defineGetter__',
  '_x',
  '',
  7,
  null,
  ['greet'],
  { toString: 'greet' },
])('the member %j is out of reach', (member) => {
  const { ask } = openRoad();
  const { id } = ask({ kind: 'get', name: 'account' }).value!;
  // Reading gives undefined, as for a property that doesn't exist, while calling and writing must
  // fail.
  expect(ask({ kind: 'read', id, member })).toEqual({ value: { $: 'undefined' } });
  expect(ask({ kind: 'call', id, member, args: [] })).toEqual({ error: expect.anything() });
  expect(ask({ kind: 'write', id, member, value: 1 })).toEqual({ error: expect.anything() });
});

test('a member that was let through is reached in spite of its name, its neighbours are not', () => {
  class Files {
    find_(): string {
      return 'found';
    }
    read_(): string {
      return 'secret';
    }
  }
  shareMembers(Files.prototype, 'find_');
  const road = openRoad(new Files());
  const { id, methods } = road.ask({ kind: 'get', name: 'account' }).value!;
  // The page is told of the shared method alone, and calling read_ by a guessed name fails as
  // well.
  expect(methods).toEqual(['find_']);
  const call = (member: string) => road.ask({ kind: 'call', id, member, args: [] });
  expect(call('find_')).toEqual({ value: 'found' });
  expect(call('read_').error).toBeDefined();
});

test('whatever a page sends, it reaches nothing unpublished and ends nothing', () => {
  const { road, visit, ask } = openRoad();
  const { id } = ask({ kind: 'get', name: 'account' }).value!;
  const random = generator(42);
  const pick = <Value>(values: readonly Value[]): Value => values[random() % values.length]!;
  const leaves = [
    ...[id, -1, 0, 1e99, null, true, '', 'greet', 'call', 'constructor', '__proto__', 'friends'],
    ...['prototype', 'account', 'get', 'then', 'valueOf', 'hasOwnProperty'],
  ];
  const tags = [
    'object',
    'function',
    'callback',
    'bytes',
    'record',
    'error',
    'bigint',
    'date',
    'x',
  ];
  // Gives a leaf in two of four cases, else a list of up to three values or a tagged record. Below
  // depth 4 there are only leaves, so value(9) is always one and value(0) ends after five levels
  // of nesting.
  const value = (depth: number): unknown => {
    const kind = depth > 4 ? 0 : random() % 4;
    if (kind < 2) return pick(leaves);
    if (kind === 2) return Array.from({ length: random() % 4 }, () => value(depth + 1));
    return {
      $: pick(tags),
      id: value(9),
      text: value(9),
      entries: value(depth + 1),
      fields: value(9),
    };
  };
  for (let round = 0; round < 20_000; round++) {
    const kind = pick(['get', 'read', 'write', 'call', 'apply', 'ask', 'constructor', null]);
    // The real id is picked about half the time, or hardly a question would get as far as the
    // account's members.
    const question = { kind, id: pick([id, value(3)]), name: value(3), member: value(3) };
    const request = {
      visit,
      question: { ...question, value: value(0), args: value(0) },
    };
    const answer = road.answer(JSON.stringify(request));
    expect(JSON.parse(answer)).toBeTypeOf('object');
    for (const secret of secrets) expect(answer).not.toContain(secret);
    const notes = [value(0), { kind: 'post', promise: value(3), call: request.question }];
    // Each round takes two notes, and answer brings none, so the count stands at round * 2 here.
    // With a lower number, open would skip the notes as already taken. A note that is null makes
    // takeNote fail, which is reported to failed and still counted.
    road.take(JSON.stringify({ visit, first: round * 2, notes }));
  }
  for (const text of ['', '{', 'null', '[]', '"x"', '{"visit":null}', '{"visit":"x"}']) {
    expect(JSON.parse(road.answer(text))).toEqual({ error: expect.anything() });
    expect(road.take(text)).toBe(false);
  }
});

test('what is said in one turn travels to the page together', async () => {
  const { ask, evaluate } = openRoad();
  const { id } = ask({ kind: 'get', name: 'account' }).value!;
  const call = { kind: 'call', id, member: 'call', args: [{ $: 'callback', id: 5 }] };
  ask(call);
  ask(call);
  // The road sends with setImmediate, so nothing has been evaluated yet when the second call
  // returns.
  await vi.waitFor(() => expect(evaluate).toHaveBeenCalled());
  expect(evaluate.mock.calls[0]![0].match(/invoke/g)).toHaveLength(2);
});

test('notes and questions keep their order, however late notes and receipts are', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const heard: unknown[] = [];
  const posted: string[] = [];
  const receipts: number[] = [];
  const road = new PageRoad({
    ask: (_channel, args) => heard.push(...args),
    note: (note) => heard.push(...(note.kind === 'send' ? note.args : [])),
    // The deliveries are JSON within a string literal, so escaped quotes stand between the word
    // and its number; \W+ passes over them.
    evaluate: (script) => {
      for (const [, count] of script.matchAll(/count\W+(\d+)/g)) receipts.push(Number(count));
    },
    failed: () => {},
  });
  const random = generator(7);
  const outbox = createOutbox(
    road.announceVisit(),
    (text) => posted.push(text),
    (text) => {
      // Stands for a question that fails on its way. Notes that were in its text must still be
      // heard, and only once, which the comparison at the end shows.
      if (text.includes('unheard')) throw new Error('The page may not block now');
      return road.answer(text);
    },
  );
  let said = 0;
  for (let round = 0; round < 5000; round++) {
    // Of twelve steps, five say a note, one asks, one asks in vain, one hands over a receipt, two
    // deliver a posted text late and two let 20 ms pass. A receipt is due after 50 ms, so it takes
    // three of the last kind.
    const step = random() % 12;
    if (step < 5) outbox.note({ kind: 'send', channel: '', args: [said++] });
    else if (step === 5) outbox.ask({ kind: 'ask', channel: '', args: [said++] });
    else if (step === 6) expect(() => outbox.ask({ kind: 'get', name: 'unheard' })).toThrow();
    else if (step === 7) outbox.taken(receipts.shift() ?? 0);
    else if (step < 10) road.take(posted.shift() ?? '');
    else await vi.advanceTimersByTimeAsync(20);
  }
  await Promise.resolve();
  // Emptying the list also lets the last check count only what is posted after this.
  for (const text of posted.splice(0)) road.take(text);
  // Every number from 0 up, once and in order: a lost, repeated or overtaken note would show.
  expect(heard).toEqual(Array.from({ length: said }, (_, number) => number));

  for (const channel of ['a', 'b', 'c']) outbox.note({ kind: 'send', channel, args: [] });
  await Promise.resolve();
  expect(posted).toHaveLength(1);
});

/** The same numbers in every run. */
function generator(seed: number): () => number {
  // Math.imul keeps the product to 32 bits, where a plain one would lose digits. The mask keeps
  // the state from being negative, so that % gives a usable index, and the shift drops the low
  // bits, which repeat soonest. Seed 7 first gives 5008469, and % 12 makes that step 5.
  let state = seed;
  return () => (state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff) >> 8;
}
