/*
 * Connects the services of the main process with the pages. publishSettings offers the little that
 * the settings window needs, and publishBridge later offers the full root under the same name.
 * createZyvoApp builds the application from the same services. mainGlobals ties these together:
 * publishBridge copies the root into it, and once the caller has stored the application there, the
 * bridge can hand out its page side. bridgeFacts returns plain values instead of live objects.
 */
import { join } from 'node:path';
import type { RequestSpace } from '@protocol';
import { serviceMark } from '@base/client/chosenService';
import { readSettings } from '@base/settings';
import { pageSettingNames } from '@bridge';
import { shareLive, shareMembers, type Shell } from '@shell';
import { ZyvoApp } from '../application';
import { BRIDGE_ROOT, type BridgeFacts, type BridgeRoot } from '../pageBridge';
import { enviroment, execPath } from '../common';
import { shellUpload } from '../companions';
import { encryptService } from '../encryption';
import { FileService } from '../files';
import { preloadService } from '../preload';
import { mainGlobals } from './mainGlobals';
import type { Services } from './services';
import type { StartTimes } from './startTimes';
import { calcFileMd5, createUtilities } from './utilities';

const pageVariables = ['DEV_MODE', 'MAIN_PAGE', 'NODE_ENV'];
/**
 * Set by publishBridge for bridgeFacts, which takes no arguments. Facts asked for earlier carry 0
 * for the four times.
 */
let startTimes: StartTimes | undefined;

/** What the settings need. Their window opens also while the client looks for its service. */
export function publishSettings(shell: Shell, services: Services): void {
  const { autoLauncherService, preferences } = services;
  shell.remote.publish(BRIDGE_ROOT, () => ({ autoLauncherService, preferences }));
}

/** Publishes the service objects to the windows. */
export function publishBridge(shell: Shell, services: Services, times: StartTimes): void {
  startTimes = times;
  shareMembers(FileService.prototype, 'fileLookup_');
  const { nativeBridge, sdkService } = services;
  const { user, disk, team, note } = sdkService();
  // Gives the disk and team services bound to one space; user and note have no such variant here.
  const inSpace = (space: RequestSpace) => ({
    disk: disk.inSpace(space),
    team: team.inSpace(space),
  });
  // The app member is left out because the application doesn't exist yet when the root is built.
  const root: Omit<BridgeRoot, 'app'> = {
    sdk: { user, disk, team, note, inSpace },
    relq: nativeBridge.relq(),
    ui: services.uiService,
    fs: services.fsService,
    enc: encryptService,
    upload: nativeBridge.upload(),
    download: nativeBridge.download(),
    preferences: services.preferences,
    autoLauncherService: services.autoLauncherService,
    shellUploadService: shellUpload,
    preloadService,
    clipboard: services.pasteService,
    nativeMonitor: services.monitor ?? {},
    loginInfo: nativeBridge.loginInfo(),
    commandLine: shareLive({ content: process.argv }),
    promlyData: shareLive({ pic: null, url: null }),
    env: enviroment,
    utilities: createUtilities(shell.system),
    calcFileMd5,
  };
  // The main process reaches the same objects through mainGlobals, not copies of them.
  Object.assign(mainGlobals, root);
  // Published as a function so that zyvoApp is read when the root is asked for. Reading it here
  // and now would fix app as undefined, since createZyvoApp runs after this.
  shell.remote.publish(BRIDGE_ROOT, () => ({ ...root, app: pageSide(mainGlobals.zyvoApp) }));
  shell.remote.publish('ShellNotifier', () => services.shellNotifier);
  shell.messages.on('zv:console', (_sender, entries) => {
    services.uiService.console().process(entries as { level: string; message: string }[]);
  });
}

export function createZyvoApp(
  shell: Shell,
  services: Services,
  closes: (() => Promise<unknown>)[],
  handOverUploads: () => void,
): ZyvoApp {
  const { nativeBridge, preferences, uiService } = services;
  // Read once, so the service host and the feed address stay the same for as long as this
  // application lives.
  const { serviceAddress } = readSettings();
  // The host name comes without a port, and isBelow compares host names, so a port in the address
  // makes no difference.
  const serviceHost = new URL(serviceAddress).hostname;
  return new ZyvoApp({
    shell,
    application: shell.application,
    windows: services.windows,
    account: nativeBridge,
    external: services.external,
    upgrade: services.upgradeService,
    renderStore: services.renderStore,
    monitor: services.monitor,
    shellUpload,
    handOverUploads,
    skipOutdatedCheck: {
      // Goes to the preferences at each call instead of keeping a value that could grow stale.
      get: () => preferences.getSkipCheckOutdatedVersion(),
      set: (skip) => preferences.setSkipCheckOutdatedVersion(skip),
    },
    // Holds for the service's own host and for hosts below it.
    isServiceOrigin: (origin) => isBelow(origin, serviceHost),
    trayIcon: join(execPath(), '..', 'static', 'icons', trayIcons[process.platform] ?? 'logo.svg'),
    renderFinished: () => uiService.renderFini(),
    files: services.fsService,
    closes,
    installStoppedUpdate: () => services.upgradeService.installStopped(),
    forceQuit: () => nativeBridge.forceQuit(),
    feedAddress: new URL('/update/feed', serviceAddress).href,
  });
}

/** What never changes while a page lives, handed over with the page's first script. */
export function bridgeFacts(): BridgeFacts {
  const { devMode, localPath, downloadPath, editPath, tempPath, taskPath } = enviroment;
  const { localEditPath, localEditBackupPath, appName } = enviroment;
  // Read once, so that the address, the mark and the settings in one answer belong together.
  const settings = readSettings();
  return {
    platform: process.platform,
    sentryVer: mainGlobals.sentryVer ?? '',
    mainStartTime: startTimes?.mainStartTime ?? 0,
    mainInitTime: startTimes?.mainInitTime ?? 0,
    mainIpcTime: startTimes?.mainIpcTime ?? 0,
    mainBaseTime: startTimes?.mainBaseTime ?? 0,
    env: {
      devMode,
      localPath,
      downloadPath,
      editPath,
      tempPath,
      taskPath,
      localEditPath,
      localEditBackupPath,
      appName,
      version: enviroment.version_,
      serviceAddress: settings.serviceAddress,
      serviceMark: serviceMark(settings),
      settings: Object.fromEntries(pageSettingNames.map((name) => [name, settings[name]])),
    },
    variables: Object.fromEntries(
      pageVariables.flatMap((name) => {
        const value = process.env[name];
        // flatMap drops the empty list, so an unset variable is absent from the result. The outer
        // brackets of the other list are the ones it removes, leaving one pair for fromEntries.
        return value === undefined ? [] : [[name, value]];
      }),
    ),
  };
}

/**
 * Any platform without an entry, such as Linux, falls back to logo.svg in createZyvoApp.
 */
const trayIcons: Partial<Record<NodeJS.Platform, string>> = {
  win32: 'zyvo_logo.ico',
  darwin: 'zyvo_icon18Template.png',
};

/**
 * The whole of what pages can call on the application. A name added here becomes callable from
 * them, and satisfies makes the compiler refuse one that ZyvoApp doesn't have.
 */
const pageMethods = [
  'showModal',
  'closeModal',
  'showModalIfExist',
  'resizeModal',
  'focusOrReOpen',
  'hasWayBack',
  'notify',
  'checkForUpdate',
  'updateStore',
  'checkOutdatedVersion',
  'refresh',
  'quit',
  'logout',
  'quitWithConfirm',
  'logoutWithConfirm',
  'restartCache',
] as const satisfies (keyof ZyvoApp)[];

/** The application object without its windows: a page that held one could run anything in it. */
function pageSide(zyvoApp: ZyvoApp | undefined): BridgeRoot['app'] | undefined {
  // The case before the application is made: the root is already published by then.
  if (!zyvoApp) return undefined;
  // The methods leave their object here, so each is bound; otherwise this would be lost inside
  // them.
  return shareLive(
    Object.fromEntries(pageMethods.map((name) => [name, zyvoApp[name].bind(zyvoApp)])) as Pick<
      ZyvoApp,
      (typeof pageMethods)[number]
    >,
  );
}

function isBelow(origin: string, host: string): boolean {
  // An opaque origin arrives as the text "null", which new URL would throw on; it counts as
  // foreign.
  if (!URL.canParse(origin)) return false;
  const { hostname } = new URL(origin);
  // The dot matters: for the host drive.test, a.drive.test passes while mydrive.test does not.
  return hostname === host || hostname.endsWith(`.${host}`);
}
