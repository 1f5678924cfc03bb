import type { Component } from 'vue';
import { mountAtPageEnd } from './mountAtPageEnd';

export interface OpenDialog<Answer> {
  /** Settles once the dialog is gone; undefined when it was closed without an answer. */
  answer: Promise<Answer | undefined>;
  close: () => void;
}

/**
 * Opens a dialog. `properties` makes its properties and listeners, of which those that end the
 * dialog call `finish`, with the answer or without one.
 */
export function openDialog<Dialog extends new () => { $props: object }, Answer = void>(
  dialog: Dialog,
  properties: (finish: (answer?: Answer) => void) => InstanceType<Dialog>['$props'],
): OpenDialog<Answer> {
  let settle: (answer?: Answer) => void;
  const answer = new Promise<Answer | undefined>((resolve) => (settle = resolve));
  const finish = (given?: Answer) => {
    remove();
    settle(given);
  };
  const remove = mountAtPageEnd(dialog as Component, properties(finish));
  return { answer, close: () => finish() };
}
