import { stepsOf, type Actor } from '../commands/command';
import type { Store } from '../store';
import type { Steps } from '../store/commits';
import type { Visit } from './visit';

/**
 * Carries out what a form asks for, and answers the address to go on at. Browsers send a form again whose answer
 * was lost, by themselves or when the page is loaded anew: that leads to what the first time has made.
 */
export function carryOutOnce(
  visit: Visit,
  { store, caller: { uin } }: Actor,
  work: () => string | Steps<string>,
): Promise<string> {
  return store.commits.inSlices(
    stepsOf(function* () {
      const known = recall(visit, store, uin);
      if (known !== undefined) return known;
      const outcome = yield* stepsOf(work);
      keep(visit, store, uin, outcome);
      return outcome;
    }),
  );
}

/** What the same form has brought before. */
export function recall(visit: Visit, store: Store, uin: number): string | undefined {
  return store.answers.find(uin, idOf(visit)).at(0)?.content.toString();
}

export function keep(visit: Visit, store: Store, uin: number, outcome: string): void {
  // Only a form of a page that can run scripts tells whether it is sent again.
  if (!visit.form.has('sent')) return;
  store.answers.keep(uin, idOf(visit), { isAnswer: true, content: Buffer.from(outcome) });
}

function idOf({ url, body }: Visit): string {
  return `${url.href} ${body}`;
}
