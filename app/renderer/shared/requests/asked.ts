/**
 * What a click or key asks for needs no sign and no guard of its own: `asked` shows it and sends it once. Who
 * shows it in another way asks within `unasked`, as lists, dialogs and transfers do. A switch or a choice goes
 * through `choose`. `showWhile` and `oneAtATime` of `shared/ui` are for what is more than a request.
 */
import { shallowReactive } from 'vue';
import type { CommandName, RequestSpace } from '@protocol';
import { natures } from '@protocol/natures';
import { silence } from '../base/failureText';
import { currentWish, endAct, goOnFor, sameWish, type Wish } from '../gestures';
import { callCommands } from './callCommands';

/** How the fields are called that name a thing, unless it is the place of another. */
const NAMES_IT = /^(?!dst_|.*pdir_|share_root_|team_uin).*_(ids?|key|uin)(_list)?$/;

let isQuiet = false;
let show = (_request: Promise<unknown>, _since: number): void => {};
/** Fails who has asked for the same again since, or for something else: what is to be said, the last one hears. */
export const askedAgain = {};
silence(askedAgain);

interface Change {
  request: string;
  /** What it is about. */
  things: Set<unknown>;
  answer: Promise<unknown>;
  askers: number;
}

/** Those under way, the latest last. */
const changes = new Set<Change>();
const inTurn = shallowReactive(new Set<Promise<unknown>>());

/** Changes that wait for another of the same thing. Who quits now would lose them. */
export const changesInTurn = {
  isThere: () => inTurn.size > 0,
  save: async () =>
    (await Promise.allSettled(inTurn)).every(({ status }) => status === 'fulfilled'),
};

/** The window has a place that shows what the user waits for. */
export function showAsked(by: typeof show): void {
  show = by;
}

/**
 * All requests go out through here. What a click or key asks for is shown, and whatever follows from its answer;
 * a change always, for it is somebody's wish though other waits lie between.
 * The same change isn't sent again while it is under way, unless another of the same thing has followed it. That one
 * waits for the first, or a late answer would let what the user wanted before hold. Only who has asked last goes on
 * with the answer.
 */
export function asked<Answer>(
  name: CommandName,
  data: unknown,
  ask: () => Answer,
  space?: unknown,
): Answer {
  const { does, unseen } = natures[name];
  const isChange = does !== 'reads';
  const wish = currentWish() ?? (isChange ? { since: performance.now() } : undefined);
  if (!wish || isQuiet || unseen) {
    const answer = ask();
    return answer instanceof Promise ? (answer.finally(endAct) as Answer) : answer;
  }
  if (isChange && does !== 'copies') {
    const request = JSON.stringify([name, data, space]);
    // What is made anew is a thing of its own: a link to a folder doesn't wait for the folder's new name.
    const things = does === 'adds' ? [] : namesIn(data);
    if (things.length === 0) things.push(does === 'changes' ? name : request);
    return sendOnce(request, new Set(things), ask, wish) as Answer;
  }
  const answer = ask();
  // A list that may answer twice is shown by its view.
  if (answer instanceof Promise) follow(answer, wish);
  return answer;
}

function follow(answer: Promise<unknown>, wish: Wish): void {
  const goOn = sameWish(wish);
  show(answer.then(goOn, goOn), wish.since);
}

function sendOnce(
  request: string,
  things: Set<unknown>,
  ask: () => unknown,
  wish: Wish,
): Promise<unknown> {
  const before = [...changes].filter((other) =>
    [...things].some((thing) => other.things.has(thing)),
  );
  let change = before.at(-1);
  if (change?.request !== request) {
    const turn = Promise.allSettled(before.map((other) => other.answer));
    const answer = change ? turn.then(ask) : Promise.resolve(ask());
    if (change) inTurn.add(answer);
    follow(answer, wish);
    const latest = { request, things, answer, askers: 0 };
    const forget = () => changes.delete(latest) && inTurn.delete(answer);
    answer.then(forget, forget);
    changes.add((change = latest));
  }
  const { answer } = change;
  const asker = (change.askers += 1);
  const goOn = () => (asker === change.askers ? answer : Promise.reject(askedAgain));
  return answer.then(goOn, goOn);
}

/** The same for typed calls, which go out for that space, each as its command. */
export function askedCalls<Calls extends object>(
  calls: Calls,
  space?: RequestSpace,
  hear = <Answer extends PromiseLike<unknown>>(answer: Answer) => answer,
): Calls {
  return new Proxy(calls, {
    get(target, name) {
      const call = Reflect.get(target, name) as unknown;
      if (typeof call !== 'function') return call;
      return (...args: unknown[]) =>
        hear(
          asked(
            callCommands[name as keyof typeof callCommands],
            [name, ...args],
            () => Reflect.apply(call, target, args) as PromiseLike<unknown>,
            space,
          ),
        );
    },
  });
}

/** What this turn asks for is a wish of the user's, such as a link that they have opened outside the window. */
export function asWish<Result>(work: () => Result): Result {
  goOnFor({ since: performance.now() });
  return work();
}

/** What the work asks for at once shows itself in its own way, or isn't waited for. */
export function unasked<Result>(work: () => Result): Result {
  const before = isQuiet;
  isQuiet = true;
  try {
    return work();
  } finally {
    isQuiet = before;
  }
}

function namesIn(value: unknown, field = ''): unknown[] {
  if (typeof value !== 'object' || value === null) return NAMES_IT.test(field) ? [value] : [];
  const isList = Array.isArray(value);
  return Object.entries(value).flatMap(([key, part]) => namesIn(part, isList ? field : key));
}
