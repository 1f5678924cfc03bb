import { askAgain } from '../base/gate';
import { topLayer } from '../ui/dialogs/topLayer';

declare global {
  // Missing in older browsers.
  var scheduler:
    | { postTask(task: () => void, options: { priority: 'user-blocking' }): Promise<void> }
    | undefined;
}

/** What the user has asked for, until it is carried out. */
export interface Wish {
  /** The click or key; none for a link that was opened outside the window. */
  act?: Event;
  /** When they began to wait. */
  since: number;
  /** The dialog in which they have asked for it, once it has had to wait. */
  layer?: Element;
  hasWaited?: boolean;
  /** With this the user gives it up, and sees no sign of it any more. */
  until?: AbortSignal;
}

/** The latest thing that the user has done. */
let latest: Event | undefined;
/** What is carried out now belongs to this wish. */
let current: Wish | undefined;

export function followAct(act: Event): void {
  latest = act;
  goOnFor({ act, since: performance.now() });
}

/** What is carried out from now on belongs to this wish, until all that follows at once is done. */
export function goOnFor(wish: Wish): void {
  current = wish;
  const end = () => {
    if (current === wish) current = undefined;
    askAgain();
  };
  // On a busy page timers are due already, and what they bring comes by itself.
  if (globalThis.scheduler) void globalThis.scheduler.postTask(end, { priority: 'user-blocking' });
  else setTimeout(end);
}

/** What has asked for all that comes now, be it a while ago. */
export function currentWish(): Wish | undefined {
  return current;
}

/** For an answer that nobody has waited for: on a busy thread it may come before the end of what was just asked. */
export function endAct(): void {
  if (!current?.hasWaited) current = undefined;
}

/** What this wish still waits for is shown no longer than that. */
export function showUntil(until: AbortSignal): void {
  goOnFor({ since: performance.now(), ...current, until });
}

/** Whether the user's latest click or key is being carried out. After a wait, they may be typing elsewhere. */
export function isInUserEvent(): boolean {
  return current?.act !== undefined && current.act === latest;
}

/** For what comes late: answers whether the user has done anything since now. */
export function followUser(): () => boolean {
  const act = latest;
  return () => act !== latest;
}

/** Answers what goes on with the wish of now, for what is carried out late. */
export function sameWish(wish = current): () => void {
  if (!wish) return () => {};
  const layer = isInUserEvent() ? topLayer() : wish.layer;
  return () => goOnFor({ ...wish, layer, hasWaited: true });
}

/**
 * For whatever has to be waited for, be it only code: what comes after it still belongs to the click or key that has
 * asked for it, and to the latest one unless the user has done something else meanwhile.
 */
export async function inSameEvent<Result>(wait: Promise<Result>): Promise<Result> {
  const goOn = sameWish();
  try {
    return await wait;
  } finally {
    goOn();
  }
}
