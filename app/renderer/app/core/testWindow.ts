import { expect, onTestFinished } from 'vitest';
import { fakeBridge, type FakeBridge } from '@bridge/fake';
import { pause } from '@shared/base/pause';
import { controlModule } from './control';
import type { Place } from './place';
import { store } from './store';
import { userInfoModule } from './user/userInfo';

/** For tests: a bridge with these answers, and the window's store with its core modules anew. */
export function startTestWindow(...answers: Parameters<typeof fakeBridge>): FakeBridge {
  const main = fakeBridge(...answers);
  Object.assign(window, main.globals);
  // The window catches most failures, and would hide a refusal from the test.
  onTestFinished(() => expect(main.refused, 'calls without an answer').toEqual([]));
  for (const name of ['control', 'userInfo'] as const) {
    if (store.hasModule(name)) store.unregisterModule(name);
  }
  store.registerModule('control', controlModule);
  store.registerModule('userInfo', userInfoModule);
  return main;
}

/** For the end of tests with transfers: what changed last is drawn, and said, while there is a document. */
export const comeToRest = () => pause(1000);

/** For tests: the user is in that view, and stays there. */
export function placeIn(mod = 'disk', more: Partial<Place> = {}): Place {
  return { mod, isCurrent: () => true, ...more };
}
