import { showView } from '@operations/showView';
import { report } from '@shared/base/report';
import { useWindowStore } from '@core/store';

export interface HeaderActions {
  /** False, with a notice, while the user's full drive must be cleaned up first. */
  mayAddData(): boolean;
  endSearching(): void;
  createFolder(): void;
  count(key: string): void;
}

/** What the buttons of the toolbar row have in common. */
export function useHeaderActions(): HeaderActions {
  const store = useWindowStore();

  return {
    mayAddData() {
      const mustCleanUp = store.state.userInfo.space_clean_info?.user_status === 1;
      if (!mustCleanUp || store.state.nav.curModAlias.startsWith('team')) return true;
      void store.dispatch('userInfo/showSpaceDialog', {
        isShow: true,
        isFromActionForbidden: true,
      });
      return false;
    },

    endSearching() {
      store.commit('control/triggerSearching', { searching: false });
    },

    /** In the open folder of the view; a view without folders hands over to the drive. */
    createFolder() {
      const alias = store.state.nav.curModAlias;
      if (['disk', 'safebox', 'teamFile'].includes(alias)) {
        store.view(alias).dispatch('createFolder');
        return;
      }
      const drive = { alias: 'disk', path: '/disk' };
      showView(drive, () => store.view('disk').dispatch('createFolder'));
    },

    count: (key) => report.hot(key),
  };
}
