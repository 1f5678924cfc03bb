/**
 * The window before and behind the sign-in. What nobody at it has asked for (a link, an order of the file
 * manager, a notice) goes through `letIn` or `whenIn`, as every dialog does by itself: it waits until the
 * user has signed in and given the independent password. Only a dialog that says `beforeSignIn` shows
 * earlier. Behind a lock all else of the window is hidden, and the other windows close. Such a wish names
 * its space itself, whatever is shown.
 */
import type { WhenIn } from '@bridge';

type Undo = () => void;

const waiting = new Set<() => void>();
let isOpen = true;

/**
 * Does what nobody at this window has asked for, such as the wish of a link or a notice, once the user is
 * in, and `isWelcome` says so. Answers what takes it back.
 */
export function letIn(work: () => Undo | void, isWelcome = () => true): Undo {
  let undo: Undo | void;
  const enter = () => {
    if (isOpen && isWelcome() && waiting.delete(enter)) undo = work();
  };
  waiting.add(enter);
  enter();
  return () => {
    waiting.delete(enter);
    undo?.();
  };
}

/** The same for a callback, each time that it is called. */
export function whenIn<Args extends unknown[]>(
  work: (...args: Args) => unknown,
): WhenIn<(...args: Args) => void> {
  const callback = (...args: Args) => void letIn(() => void work(...args));
  return Object.assign(callback, { waitsForSignIn: true } as const);
}

export function isUserIn(): boolean {
  return isOpen;
}

/** What waits may have become welcome. */
export function askAgain(): void {
  // Each by itself: one that fails holds up no other.
  for (const enter of waiting) queueMicrotask(enter);
}

/** A window without a sign-in of its own never closes it. */
export function setGate(mayEnter: boolean): void {
  isOpen = mayEnter;
  askAgain();
}
