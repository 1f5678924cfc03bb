import { store } from '@core/store';
import { openDialog } from '@shared/ui';

/** Opens the safebox's password and recovery dialogs. Each loads when it is first shown. */
export const setting = { create, modify, retrieve, goModify };

async function create(): Promise<void> {
  startLoads({ withStrategy: false });
  const { default: dialog } = await import('./dialogs/CreateBox.vue');
  openDialog(dialog, (close) => ({ onClose: close }));
}

async function modify(resetIndeppwdStrategy: boolean): Promise<void> {
  startLoads();
  const { default: dialog } = await import('./dialogs/ModifyBox.vue');
  openDialog(dialog, (close) => ({
    resetIndeppwdStrategy,
    onClose: close,
    onLocked() {
      close();
      void verifyPwd(resetIndeppwdStrategy, true);
    },
  }));
}

async function retrieve(): Promise<void> {
  startLoads();
  const { default: dialog } = await import('./dialogs/RetrieveBox.vue');
  openDialog(dialog, (close) => ({ onClose: close }));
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
  const { default: dialog } = await import('./dialogs/VerifyPwdBox.vue');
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
