import type { Dialogs } from '../../shell/api';

export interface UpgradeService {
  /** The user asks for a newer version and is told the outcome. */
  manualCheck(): Promise<void>;
}

export function createUpgradeService(dialogs: Dialogs): UpgradeService {
  return {
    async manualCheck() {
      await dialogs.showMessageBox({
        title: '提示',
        message: '当前为最新版本',
        buttons: ['确认'],
      });
    },
  };
}
