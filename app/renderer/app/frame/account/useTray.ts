import { ref } from 'vue';
import { bridge } from '@shared/bridge';
import { showWhile, type MenuEntry } from '@shared/ui';

/** The tray, whose menu quits the client and looks for updates, can come and go. */
export function useTray() {
  const isThere = ref(true);
  return {
    isThere,
    async look(): Promise<void> {
      isThere.value = await bridge().app.hasWayBack();
    },
    /** What can't be reached without it. */
    updateEntries(): MenuEntry[] {
      if (isThere.value) return [];
      return [{ name: `检查更新（当前版本 ${bridge().env.version}）`, method: 'update' }];
    },
    update: () => void showWhile(bridge().app.checkForUpdate(), '正在检查更新'),
  };
}
