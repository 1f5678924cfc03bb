import { here } from '@core/place';
import { showView } from '@operations/showView';
import { report } from '@shared/base/report';
import { useWindowStore } from '@core/store';
import { mayAddData } from '@core/user/mayAddData';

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
    mayAddData: () => mayAddData(here()),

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
