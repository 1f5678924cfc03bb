/*
 * Opens the account's notices and passes the user's choices back to whoever asked for them. Pages
 * of the service wait at the gate until the user is free, while the component dialogs open at
 * once. A component's events finish its dialog, and callers that need to know of the end are
 * called through the dialog's `answer`.
 */
import { defineAsyncComponent } from 'vue';
import { store } from '@core/store';
import type { WindowDialogs } from '@core/user/windowDialogs';
import { letIn } from '@shared/base/gate';
import { isUserFree, openDialog } from '@shared/ui';
import { showNotion, zvFrozenDialog } from './modalPages';
import { enterIndepPassword } from './passwordDialogs';

const Announcement = defineAsyncComponent(() => import('./AnnouncementDialog.vue'));
const CleanNotice = defineAsyncComponent(() => import('./CleanNotice.vue'));
const RecoveryPrompt = defineAsyncComponent(() => import('./RecoveryPrompt.vue'));
const ResetNotice = defineAsyncComponent(() => import('./ResetNotice.vue'));
const SpaceEmergency = defineAsyncComponent(() => import('./SpaceEmergency.vue'));

/** What the user's store asks the window to show about the account. */
export const accountDialogs: Omit<WindowDialogs, 'toast' | 'alert'> = {
  enterIndepPassword,
  // Takes no facts from the caller: `show` reads the status from the store once it is let in,
  // since it may have changed meanwhile.
  frozenDialog: () => void letIn(zvFrozenDialog.show, isUserFree),
  notion: (address) => void letIn(() => showNotion(address), isUserFree),

  recoveryPrompt({ isSafeboxOpen }) {
    openDialog(RecoveryPrompt, (finish) => ({
      onClose: () => finish(),
      onSetUp: () => {
        finish();
        void import('@features/safebox').then(({ setting }) =>
          setting.goModify(true, isSafeboxOpen),
        );
      },
    }));
  },

  // The two callbacks are kept back from the component; only the remaining facts become its
  // properties.
  cleanNotice({ subSubmit, close, ...facts }) {
    const notice = openDialog(CleanNotice, (finish) => ({
      ...facts,
      onSubSubmit: () => {
        subSubmit();
        finish();
      },
      onClose: () => finish(),
    }));
    // It says the same as the bar, which goes once the account is cleaned up.
    const stop = store.watch(({ userInfo }) => userInfo.isShowSpaceCleanToast, notice.close);
    // However the notice ends, the watch is stopped before `close` runs, so a flag that `close`
    // changes can't reach this notice again.
    void notice.answer.then(stop).then(close);
  },

  resetNotice({ close }) {
    void openDialog(ResetNotice, (finish) => ({ onClose: () => finish() })).answer.then(close);
  },

  spaceEmergency() {
    openDialog(SpaceEmergency, (finish) => ({ onClose: () => finish() }));
  },
};

export const zvAnnouncement = {
  /** Stays until the user has accepted the rules. */
  info: ({ title, content, ok }: { title: string; content: string; ok: () => void }): void => {
    // `onOk` is the only event wired to `finish`, and `ok` runs after the dialog has been
    // answered.
    const dialog = openDialog(Announcement, (finish) => ({ title, content, onOk: () => finish() }));
    void dialog.answer.then(ok);
  },
};
