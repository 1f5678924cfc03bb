/*
 * Holds the state of a folder tree that only opens after a password. checkSafeboxStatus asks the
 * service and gets either the keys of the root folder or a failure code that maps to a status.
 * verifyPwd then builds the root node from those keys and loads it, and the view's listing
 * callback turns the status to 'opened'. close drops the tree again, and lock does the same after
 * giving up the proofs. The keys therefore have to be there before a password is accepted.
 */
import type { SdkError } from '@bridge';
import { defineModule } from '@core/defineModule';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { accessActions, accessMutations, accessState, type AccessState } from '@features/safebox';
import type { SafeAnswer } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { FileNode } from '@shared/model/fileNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { safeboxSpace, type Space } from '@shared/spaces';
import { tellFailure, zvContextmenu, zvToast, type Position } from '@shared/ui';
import { folderOptions, folderView, setRoot, type FolderViewState } from '../recipe';

declare module '@core/store' {
  interface ViewModules {
    safebox: typeof safeboxModule;
  }
}

declare module '@core/windowEvents' {
  interface WindowEvents {
    /** Whoever shows something of the safebox stops doing so. */
    'safebox:closed': [];
  }
}

type Status = '' | 'unopen' | 'lock' | 'pwdverify' | 'opened';

interface SafeboxState extends FolderViewState, AccessState {
  status: Status;
  /** The last question for it got no answer. */
  statusFailed: boolean;
  /** Its nodes exist only between an accepted password and the lock, so nothing else can list it. */
  rootKeys: { dir_key?: string; pdir_key?: string };
}

/**
 * A code that is not listed here gives undefined, which checkSafeboxStatus takes for a question
 * without an answer.
 */
const statusOfFailure: Partial<Record<number, Status>> = {
  [resultCodes.noSafebox]: 'unopen',
  [resultCodes.safeboxLocked]: 'lock',
};

const space = (): Space =>
  safeboxSpace({
    // Read from the store at each call, so a token put there by renew is picked up. The optional
    // chaining covers the time in which the module is not registered.
    get: () => store.state.safebox?.safeToken ?? '',
    renew: (fresh) => store.commit('safebox/refreshSafeToken', fresh),
  });

const view = folderView<SafeboxState>({
  alias: 'safebox',
  space,
  ...folderOptions,
  sortReverse: (_field, ascending) => ascending,
  menuItems: () => [
    { name: '上传文件', method: 'uploadFile' },
    { name: '上传文件夹', method: 'uploadFolder' },
    { name: '新建文件夹', method: 'createFolder' },
  ],
  listed(state, folder): void {
    // Only the root counts: listing a subfolder leaves the status alone. verifyPwd sets no status
    // itself and relies on this line.
    if (folder === state.rootNode) state.status = 'opened';
  },
});

/** The safebox: whether it is open, its folders while it is, and its password. */
export const safeboxModule = defineModule({
  state: (): SafeboxState => ({
    ...view.state(),
    ...accessState(),
    status: '',
    statusFailed: false,
    rootKeys: {},
  }),

  getters: view.getters,

  mutations: {
    ...view.mutations,
    ...accessMutations,
    // Copies the keys of the last successful status check. The node is a new object, so whatever
    // held the previous root no longer matches state.rootNode.
    initRootNode(state: SafeboxState) {
      setRoot(state, new FileNode({ ...state.rootKeys, dir_name: '保险箱' }));
    },
    changeStatus(state: SafeboxState, status: Status) {
      state.status = status;
    },
  },

  actions: {
    ...view.actions,
    ...accessActions,

    async checkSafeboxStatus({ state, commit }): Promise<void> {
      state.statusFailed = false;
      try {
        const answer = await diskServices('PERSON').checkSafeBoxStatus();
        state.rootKeys = { dir_key: answer.safe_box_dirkey, pdir_key: answer.safe_box_pdirkey };
        // A repeated check while the tree is open refreshes the keys but must not send the user
        // back to the password.
        if (state.status !== 'opened') commit('changeStatus', 'pwdverify');
      } catch (error) {
        const status = statusOfFailure[(error as SdkError).ret];
        // For safeboxLocked the status becomes 'lock' and nothing is reported; for a code outside
        // the table the old status stays, statusFailed is set and the error is told.
        state.statusFailed = !status;
        if (status) commit('changeStatus', status);
        else tellFailure(error);
      }
    },

    async verifyPwd(
      context,
      check: { safeKey: string; silent?: boolean; isTaskManager?: boolean },
    ): Promise<boolean> {
      const isCorrect = await accessActions.verifyPwd(context, check);
      // The tenth wrong one locks it for the day.
      if (!isCorrect) await this.dispatch('checkSafeboxStatus');
      // A silent check or one for the task manager only wants to know whether the password holds,
      // so it leaves the tree and the status as they are.
      if (!isCorrect || check.silent || check.isTaskManager) return isCorrect;
      // The root node has to be in the state before the load, since the listing callback compares
      // the listed folder with it.
      context.commit('initRootNode');
      await view.actions.loadRootFiles(context);
      return true;
    },

    async verifyQuestion(context, answers: { items: SafeAnswer[] }): Promise<boolean> {
      const isCorrect = await accessActions.verifyQuestion(context, answers);
      if (!isCorrect) await this.dispatch('checkSafeboxStatus');
      return isCorrect;
    },

    /** The user was away too long. The token stays, for the transfers that are under way. */
    close({ state, rootState, commit }): void {
      commit('setLoginTimeout', true);
      commit('saveSafeKey', '');
      commit('dropTree');
      // Other states are kept: a safebox that is 'lock' or 'unopen' does not turn into one that
      // waits for a password.
      if (state.status === 'opened') {
        commit('changeStatus', 'pwdverify');
        zvToast.clear();
        if (rootState.nav.curModAlias === 'safebox') zvContextmenu.hide();
      }
      // Sent last, when the tree is gone, and also when nothing was open.
      emitter.emit('safebox:closed');
    },

    /** The service no longer takes the token. */
    async lock({ commit }): Promise<void> {
      // Comes before close, so that listeners to 'safebox:closed' find the proofs already dropped.
      commit('dropProofs');
      await this.dispatch('close');
    },

    showEmptyContextMenu(context, position: Position): void {
      if (context.state.status === 'opened') view.actions.showEmptyContextMenu(context, position);
    },
  },
});
