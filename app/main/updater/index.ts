/** Keeps the client up to date: rules that offer a version, a feed that holds it, its installation. */
import { readSettings } from '@base/settings';
import type { Shell } from '@shell/api';
import { enviroment, logger } from '../common';
import { AutoUpdater } from './autoUpdater';
import { Installation } from '@base/client/installation';
import type { CheckContext } from './updateRules';
import { UpgradeService, type UpdateWindow } from './upgradeService';

export { clientCommand, Installation, sendPathsCommand } from '@base/client/installation';
export { UpgradeService, type UpdatedApplication, type UpdateWindow } from './upgradeService';

export interface UpgradeSurroundings {
  shell: Pick<Shell, 'application' | 'dialogs'>;
  openUpdateWindow(): UpdateWindow;
  uid(): CheckContext['uid'];
  /** Tells when the main window has loaded the user's information. */
  renderStore: {
    on(event: 'storeUpdated', listener: (state: StoreState) => void): unknown;
  };
}

interface StoreState {
  userInfo?: { loaded?: boolean; isAsked?: boolean } | null;
}

export function createUpgradeService(surroundings: UpgradeSurroundings): UpgradeService {
  const { shell, openUpdateWindow, uid, renderStore } = surroundings;
  const { name_: product, version_: version } = enviroment;
  const installation = Installation.find();
  renderStore.on('storeUpdated', ({ userInfo }) => {
    // Whoever is asked for the second password has a client that works.
    if (!userInfo?.loaded && !userInfo?.isAsked) return;
    installation?.prove(version).catch((error: unknown) => {
      logger.error(`[auto updater] older versions can't be removed: ${String(error)}`);
    });
  });
  return new UpgradeService({
    autoUpdater: new AutoUpdater({
      application: shell.application,
      installation,
      product,
      version,
      publicKey: readSettings().updateKey,
    }),
    dialogs: shell.dialogs,
    openUpdateWindow,
    configAddress,
    uid,
  });
}

function configAddress(): string {
  const settings = readSettings();
  const [name, address] = enviroment.devMode
    ? ['development', settings.developmentUpdateConfig]
    : enviroment.reqDebugEnv
      ? ['debug', settings.debugUpdateConfig]
      : ['production', settings.updateConfig];
  return address || new URL(`/update/${name}.json`, settings.serviceAddress).href;
}
