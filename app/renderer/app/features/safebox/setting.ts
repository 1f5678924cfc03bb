import { store } from '@core/store';
import { inSameEvent, openDialog } from '@shared/ui';

/** Opens the safebox's password and recovery dialogs. Each loads when it is first shown. */
export const setting = {
  create: oneAtATime(create),
  modify,
  retrieve: oneAtATime(retrieve),
  goModify: oneAtATime(goModify),
};

async function create(): Promise<void> {
  startLoads({ withStrategy: false });
  const { default: dialog } = await inSameEvent(import('./dialogs/CreateBox.vue'));
  await openDialog(dialog, (close) => ({ onClose: close })).answer;
}

async function modify(resetIndeppwdStrategy: boolean): Promise<void> {
  startLoads();
  const { default: dialog } = await inSameEvent(import('./dialogs/ModifyBox.vue'));
  const outcome = await openDialog(dialog, (finish: (end?: 'locked') => void) => ({
    resetIndeppwdStrategy,
    onClose: () => finish(),
    onLocked: () => finish('locked'),
  })).answer;
  if (outcome) await verifyPwd(resetIndeppwdStrategy, true);
}

async function retrieve(): Promise<void> {
  startLoads();
  const { default: dialog } = await inSameEvent(import('./dialogs/RetrieveBox.vue'));
  await openDialog(dialog, (close) => ({ onClose: close })).answer;
}

/** The settings; behind a check of the user, unless the password was given a moment ago. */
async function goModify(resetIndeppwdStrategy: boolean, isSafeboxOpen: boolean): Promise<void> {
  await storeModule();
  const { safeKey, loginTimeout } = store.state.safebox!;
  if (safeKey && !loginTimeout) await modify(resetIndeppwdStrategy);
  else await verifyPwd(resetIndeppwdStrategy, isSafeboxOpen);
}

async function verifyPwd(resetIndeppwdStrategy: boolean, isSafeboxOpen: boolean): Promise<void> {
  startLoads();
  // The day's lock may have ended since.
  if (isSafeboxOpen) void store.dispatch('safebox/checkSafeboxStatus');
  const { default: dialog } = await inSameEvent(import('./dialogs/VerifyPwdBox.vue'));
  const outcome = await openDialog(dialog, (finish: (end?: 'passed' | 'forgotten') => void) => ({
    resetIndeppwdStrategy,
    isSafeboxOpen,
    onPassed: () => finish('passed'),
    onForgotten: () => finish('forgotten'),
    onClose: () => finish(),
  })).answer;
  if (outcome === 'passed') await modify(resetIndeppwdStrategy);
  else if (outcome === 'forgotten') await retrieve();
}

/** A double click opens one dialog, not two on top of each other. */
function oneAtATime<Args extends unknown[]>(open: (...args: Args) => Promise<void>) {
  let isOpen = false;
  return async (...args: Args): Promise<void> => {
    if (isOpen) return;
    isOpen = true;
    await open(...args).finally(() => (isOpen = false));
  };
}

function startLoads({ withStrategy } = { withStrategy: true }): void {
  void store.dispatch('safebox/loadPubicKey');
  void store.dispatch('safebox/loadQuestion', true);
  if (withStrategy) void store.dispatch('safebox/loadStrategy');
}

/** It comes shortly after the window's start. */
async function storeModule(): Promise<void> {
  if (store.state.safebox) return;
  let stop = () => {};
  await new Promise((resolve) => (stop = store.watch(({ safebox }) => safebox, resolve)));
  stop();
}
