import { fakeBridge, type FakeBridge } from '@bridge/fake';
import { controlModule } from './control';
import { store, untypedStore } from './store';
import { userInfoModule } from './user/userInfo';

/** For tests: a bridge with these answers, and the window's store with its core modules anew. */
export function startTestWindow(...answers: Parameters<typeof fakeBridge>): FakeBridge {
  const main = fakeBridge(...answers);
  window.ZyvoJSBridge = main.bridge;
  for (const name of ['control', 'userInfo'] as const) {
    if (store.hasModule(name)) untypedStore.unregisterModule(name);
  }
  store.registerModule('control', controlModule);
  store.registerModule('userInfo', userInfoModule);
  return main;
}
