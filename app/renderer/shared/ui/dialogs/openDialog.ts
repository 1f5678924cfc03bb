import type { Component } from 'vue';
import { isUserIn } from '../../base/gate';
import { currentWish, isInUserEvent, isWriting } from '../../gestures';
import { comeByItself, holdQuestion } from './comeByItself';
import { mountAtPageEnd } from './mountAtPageEnd';

export interface OpenDialog<Answer> {
  /** Settles once the dialog is gone; undefined when it was closed without an answer. */
  answer: Promise<Answer | undefined>;
  close: () => void;
}

export interface Precedence {
  /** Shows also to someone who isn't in yet, and so names nothing of the drive. */
  beforeSignIn?: boolean;
}

interface Manner extends Precedence {
  /** It only shows something: questions may come over it. */
  asksNothing?: boolean;
  /** It is about nothing that the window shows, and stays when that goes. */
  isOfWindow?: boolean;
  /** Asked at once, and for as long as it has to wait: after a no the dialog comes no more. */
  mayCome?: () => boolean;
}

/** Of the questions that the user has opened over the page. */
const closers = new Set<() => void>();

/** What the page was about has gone, and so do the questions that the user has opened there. */
export function closeOpened(): void {
  for (const close of closers) close();
}

let count = 0;

/** Of all that have been shown so far. */
export function countDialogs(): number {
  return count;
}

/**
 * Opens a dialog: at once when the user has just asked for it, else when they are free. Until they are in, only
 * those of the sign-in come. `properties` makes its properties and listeners, of which those that end the dialog
 * call `finish`, with the answer or without one.
 */
export function openDialog<Dialog extends new () => { $props: object }, Answer = void>(
  dialog: Dialog,
  properties: (finish: (answer?: Answer) => void) => InstanceType<Dialog>['$props'],
  {
    beforeSignIn = false,
    asksNothing = false,
    isOfWindow = beforeSignIn,
    mayCome = () => true,
  }: Manner = {},
): OpenDialog<Answer> {
  let settle: (answer?: Answer) => void;
  const answer = new Promise<Answer | undefined>((resolve) => (settle = resolve));
  const close = () => finish();
  const finish = (given?: Answer) => {
    closers.delete(close);
    remove();
    settle(given);
  };
  let isWanted = true;
  const askIfWanted = () => {
    if (isWanted && !mayCome()) {
      isWanted = false;
      queueMicrotask(close);
    }
    return isWanted;
  };
  const place = document.createElement('div');
  place.classList.toggle('before-sign-in', beforeSignIn);
  const show = () => {
    count += 1;
    const unmount = mountAtPageEnd(dialog as Component, properties(finish), place);
    const release = asksNothing ? undefined : holdQuestion(place);
    return () => {
      unmount();
      release?.();
    };
  };
  // A key in a text asks for nothing, though something may come at that moment.
  const isDue = beforeSignIn || (isInUserEvent() && !isWriting() && isUserIn());
  const { act, layer } = currentWish() ?? {};
  const remove = isDue && askIfWanted() ? show() : comeByItself(place, show, askIfWanted, layer);
  if (act && !asksNothing && !isOfWindow) closers.add(close);
  return { answer, close };
}
