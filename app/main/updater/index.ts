/**
 * Keeps the client up to date: rules that offer a version, a feed that holds it, its installation.
 *
 * An installed client is a folder with one folder for each version, `installation.json` (which one is
 * current), the settings that outlive them, and the starter `zyvo`. An update is unpacked beside the running
 * version after its signature and digest were checked; once the client has quit in order, the starter opens
 * it, and its launcher the service that came with it. A version that fails before it has shown the user's
 * drive, or whose service doesn't start, gives way to the one before it, which can still read the drive
 * (`service/store/formerForm.ts`).
 *
 * `npm run package` packs and signs a version into `updates/feed` of the service's data;
 * `-- --offer "What is new"` writes the rule that offers it. `node out/installer.js [folder]` of an unpacked
 * archive makes an installation. A working copy only says that there is a newer version. What opens the
 * client from outside uses `clientCommand()`, which holds in both cases and across updates.
 */
import { readSettings } from '@base/settings';
import type { Shell } from '@shell/api';
import { enviroment, logger } from '../common';
import { AutoUpdater } from './autoUpdater';
import { Installation } from '@base/client/installation';
import type { CheckContext } from './updateRules';
import { UpgradeService, type UpdateWindow } from './upgradeService';

export { clientCommand, Installation, sendPathsCommand } from '@base/client/installation';
export { UpgradeService, type UpdatedApplication } from './upgradeService';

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
