import type { CommandName, RequestSpace } from '@protocol';
import { commandNumbers } from '@protocol/generated/messages';
import { isRepeatable } from '@protocol/repeatableCommands';
import { silence } from '../base/failureText';
import { isInUserEvent } from '../ui/dialogs/isInUserEvent';

/** Nobody waits for these, or a box shows how far they are, though a click may have set them off. */
const UNSEEN = new Set([
  'DiskUserConfigGet',
  'DiskUserInfoGet',
  'FilePreviewCompressedFileProgressQuery',
  'NotePageListGet',
  'NoteRecycleGet',
  'PdfConvertProgress',
  'ZyvoShareCompressedFileProgressQuery',
  'ZyvoShareSaveProgressQuery',
  'fetchTeamData',
  'fetchTeamUserAndGroupList',
  'fetchUnreadNoticeCount',
  'getTeamList',
  'searchTips',
]);
/** Typed calls that change nothing. */
const READS = /^(fetch|check|get|query|search|fileSearch)/;
/** Who asks for these twice wants two. */
const COPIES = /copy/i;

/** When the user has asked for what is carried out in this turn; nothing in background work. */
let since: number | undefined;
let isQuiet = false;
let show = (_request: Promise<unknown>, _since: number): void => {};
/** The latest change by each call. An earlier one than the latest has to be sent again. */
const changes = new Map<string, { data: string; answer: Promise<unknown> }>();
/** Fails who has asked for the same before, or for something else since: what is to be said, the other says. */
export const sentBefore = {};
silence(sentBefore);

/** The window has a place that shows what the user waits for. */
export function showAsked(by: typeof show): void {
  show = by;
}

/**
 * All requests go out through here. What a click or key asks for is shown, and whatever follows from its answer.
 * The same change isn't sent again while it is under way: who asked again gets a failure without a text once
 * it has ended, so that only the first one goes on.
 */
export function asked<Answer>(name: string, data: unknown, ask: () => Answer): Answer {
  const start = since ?? (isInUserEvent() ? performance.now() : undefined);
  if (start === undefined || isQuiet || UNSEEN.has(name)) return ask();
  const change = isRead(name) || COPIES.test(name) ? undefined : JSON.stringify(data);
  const earlier = changes.get(name);
  if (change !== undefined && earlier?.data === change) {
    const refuse = () => Promise.reject(sentBefore);
    return earlier.answer.then(refuse, refuse) as Answer;
  }
  const answer = ask();
  // A list that may answer twice is shown by its view.
  if (!(answer instanceof Promise)) return answer;
  const goOn = () => asWish(() => {}, start);
  answer.then(goOn, goOn);
  show(answer, start);
  if (change === undefined) return answer;
  const sent = { data: change, answer };
  const forget = () => changes.get(name) === sent && changes.delete(name);
  changes.set(name, sent);
  answer.then(forget, forget);
  return answer;
}

/** The same for typed calls, which go out for that space. */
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
            String(name),
            [space, args],
            () => Reflect.apply(call, target, args) as PromiseLike<unknown>,
          ),
        );
    },
  });
}

/** What this turn asks for is a wish of the user's, such as a link that they have opened outside the window. */
export function asWish<Result>(work: () => Result, start = performance.now()): Result {
  since = start;
  setTimeout(() => (since = undefined));
  return work();
}

/** What is asked for after this wait, be it only for code, belongs to the same wish. */
export async function inSameWish<Result>(wait: Promise<Result>): Promise<Result> {
  const start = since;
  const result = await wait;
  if (start !== undefined) asWish(() => {}, start);
  return result;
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

function isRead(name: string): boolean {
  const number = commandNumbers[name as CommandName];
  return number ? isRepeatable(number) : READS.test(name);
}
