/**
 * What a click or key asks for needs no sign and no guard of its own: `asked` shows it and sends it once. Who
 * shows it in another way asks within `unasked`, as lists, dialogs and transfers do. A switch or a choice goes
 * through `choose`. `showWhile` and `oneAtATime` of `shared/ui` are for what is more than a request.
 */
import type { CommandName, RequestSpace } from '@protocol';
import { natures } from '@protocol/natures';
import { silence } from '../base/failureText';
import { currentWish, endAct, goOnFor, sameWish, type Wish } from '../gestures';
import { callCommands } from './callCommands';

/** How the fields are called that name a thing, unless it is the place of another. */
const NAMES_IT = /^(?!dst_|.*pdir_).*_(ids?|key|uin)(_list)?$/;

let isQuiet = false;
let show = (_request: Promise<unknown>, _since: number): void => {};
/** Fails who has asked for the same again since, or for something else: what is to be said, the last one hears. */
export const askedAgain = {};
silence(askedAgain);

interface Change {
  wish: string;
  /** What it is about. */
  things: Set<unknown>;
  answer: Promise<unknown>;
  askers: number;
}

/** Those under way, the latest last. */
const changes = new Set<Change>();

/** The window has a place that shows what the user waits for. */
export function showAsked(by: typeof show): void {
  show = by;
}

/**
 * All requests go out through here. What a click or key asks for is shown, and whatever follows from its answer;
 * a change always, for it is somebody's wish though other waits lie between.
 * The same change isn't sent again while it is under way, unless another of the same thing has followed it. Only
 * who has asked last goes on with its answer.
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
  const send = () => {
    const answer = ask();
    // A list that may answer twice is shown by its view.
    if (answer instanceof Promise) follow(answer, wish);
    return answer;
  };
  if (!isChange || does === 'copies') return send();
  const things = namesIn(data);
  const about = new Set(things.length > 0 ? things : [name]);
  return sendOnce(JSON.stringify([name, data, space]), about, send) as Answer;
}

function follow(answer: Promise<unknown>, wish: Wish): void {
  const goOn = sameWish(wish);
  show(answer.then(goOn, goOn), wish.since);
}

function sendOnce(wish: string, things: Set<unknown>, send: () => unknown): Promise<unknown> {
  let change = [...changes].findLast((other) =>
    [...things].some((thing) => other.things.has(thing)),
  );
  if (change?.wish !== wish) {
    const sent = { wish, things, answer: Promise.resolve(send()), askers: 0 };
    const forget = () => changes.delete(sent);
    sent.answer.then(forget, forget);
    changes.add((change = sent));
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
