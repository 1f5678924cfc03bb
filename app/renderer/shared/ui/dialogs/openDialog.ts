import type { Component } from 'vue';
import { isUserIn } from '../../base/gate';
import { comeByItself, holdQuestion } from './comeByItself';
import { isInUserEvent, isWriting, layerOfWish } from './isInUserEvent';
import { mountAtPageEnd } from './mountAtPageEnd';
import './secondClick';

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
  { beforeSignIn = false, asksNothing = false }: Manner = {},
): OpenDialog<Answer> {
  let settle: (answer?: Answer) => void;
  const answer = new Promise<Answer | undefined>((resolve) => (settle = resolve));
  const finish = (given?: Answer) => {
    remove();
    settle(given);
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
  const remove = isDue ? show() : comeByItself(place, show, layerOfWish());
  return { answer, close: () => finish() };
}
