/*
 * Opens the dialogs that ask for, create and manage the independent password, loading each
 * component when it is first needed. Only the asking one reports to its caller, through `done` or
 * `leave`, and gives back a function that closes it without calling either.
 */
import { defineAsyncComponent } from 'vue';
import type { WindowDialogs } from '@core/user/windowDialogs';
import { openDialog } from '@shared/ui';

const Enter = defineAsyncComponent(() => import('./EnterIndepPassword.vue'));
const Create = defineAsyncComponent(() => import('./CreateIndepPassword.vue'));
const Manage = defineAsyncComponent(() => import('./ManageIndepPassword.vue'));

/** Asks for the independent password until it is given or another account is chosen. */
export const enterIndepPassword: WindowDialogs['enterIndepPassword'] = ({
  uin,
  name,
  done,
  leave,
}) =>
  openDialog(
    Enter,
    (close) => ({
      uin,
      name,
      // Closes first, so that whatever `done` goes on to show doesn't meet this dialog still open.
      onDone: () => {
        close();
        done();
      },
      onLeave: () => {
        close();
        leave();
      },
    }),
    { beforeSignIn: true },
  ).close;

export function createIndepPassword(): void {
  openDialog(Create, (close) => ({ onClose: () => close() }));
}

export function manageIndepPassword(): void {
  openDialog(Manage, (close) => ({ onClose: () => close() }));
}
