import type { Component } from 'vue';
import { letIn } from '../../base/gate';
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

/**
 * Opens a dialog, once the user is in. `properties` makes its properties and listeners, of which those
 * that end the dialog call `finish`, with the answer or without one.
 */
export function openDialog<Dialog extends new () => { $props: object }, Answer = void>(
  dialog: Dialog,
  properties: (finish: (answer?: Answer) => void) => InstanceType<Dialog>['$props'],
  { beforeSignIn = false }: Precedence = {},
): OpenDialog<Answer> {
  let settle: (answer?: Answer) => void;
  const answer = new Promise<Answer | undefined>((resolve) => (settle = resolve));
  const finish = (given?: Answer) => {
    remove();
    settle(given);
  };
  const place = document.createElement('div');
  place.classList.toggle('before-sign-in', beforeSignIn);
  const open = () => mountAtPageEnd(dialog as Component, properties(finish), place);
  const remove = beforeSignIn ? open() : letIn(open);
  return { answer, close: () => finish() };
}
