/*
 * Builds the services of the main process in one pass and returns them as one record. Several of
 * them need each other, so they get closures such as `() => nativeBridge` instead of the objects;
 * these read their constant at the call, which must come after its assignment. Settings are read
 * once at the top and shared by the services made here. What the SDK service and `followUse`
 * report goes on to the main page as `zv:` messages, and is dropped while that page has no window.
 * A system module that fails to load leaves `undefined` in the record.
 */
import { once } from 'node:events';
import { readSettings } from '@base/settings';
import type { LoginInfo } from '@bridge';
import { loadFileClipboard } from '@native/api/clipboard';
import { loadEventMonitor } from '@native/api/monitor';
import type { Shell } from '@shell';
import { AutoLauncherService, createLoginEntry } from '../autoLaunch';
import { createBridgeScript } from '../pageBridge';
import { enviroment, logger, memorize, takeProxyFrom, toProxy, within } from '../common';
import { ipcInteraction } from '../companions';
import { DownloadService } from '../download';
import { ShellNotifier } from '../dragOut';
import { FileService } from '../files';
import { createExternalService, outsidePictures } from '../links';
import { NativeBridge, signInOfPage, verifyHttpProxy } from '../nativeBridge';
import { RenderNotice, ReportService } from '../notices';
import { createPlayer } from '../player';
import { Preferences, WorkerService } from '../preferences';
import { SDKService } from '../sdk';
import { clientCommand, createUpgradeService } from '../updater';
import { UploadService } from '../upload';
import { RenderStore, UiService, WindowsService } from '../windows';
import { mainGlobals } from './mainGlobals';
import { followUse } from './browserCrashes';
import { bridgeFacts } from './mainWindow';

/**
 * Bounds the wait in `askToSignIn`, since an update of the store may not come at all, for instance
 * when there is no main page to tell.
 */
const LONGEST_CLOSING = 1000;

export type Services = ReturnType<typeof createServices>;

/** Everything that needs no account. What needs one is made by the native bridge at the sign-in. */
export function createServices(shell: Shell) {
  const settings = readSettings();
  const { mainPage } = enviroment;
  const { serviceAddress, applicationData, feedbackSite, tolliAppId } = settings;
  const external = createExternalService({
    system: shell.system,
    dialogs: shell.dialogs,
    cookies: shell.cookies,
    // `windows` and `nativeBridge` are declared further down. Naming them here without a closure
    // would read them before their assignment and throw.
    windowInSight: () => windows.inSight(mainPage),
    account: () => nativeBridge,
    serviceAddress,
    trustedSites: settings.trustedSites.split(','),
    feedbackSite,
    tolliAppId,
  });
  const windows = new WindowsService(shell, () => createBridgeScript(bridgeFacts()));
  const autoLauncherService: AutoLauncherService = new AutoLauncherService(
    createLoginEntry(clientCommand(), applicationData),
    () => nativeBridge,
  );
  const nativeBridge: NativeBridge = new NativeBridge({
    ipc: ipcInteraction,
    sdk: SDKService.singleton(),
    createUpload: () => new UploadService(),
    createDownload: () => new DownloadService(),
    // Closes a circle: the auto launcher asks for the bridge, and the bridge hands its proxy to
    // the auto launcher. Both sides go through closures, so neither has to exist first.
    proxyLoaded: (proxy) => autoLauncherService.setHttpProxy(proxy),
    setPagesProxy: (proxy) => shell.setProxy(toProxy(proxy)),
    verifyProxy: verifyHttpProxy(serviceAddress),
    findSignIn: () => signInOfPage(shell.cookies, serviceAddress),
    async askToSignIn() {
      // The listener is set before the message is sent, so an update that follows at once isn't
      // missed. `renderStore` is assigned below, so this must not run while `createServices` is
      // still at work.
      const closed = once(renderStore, 'storeUpdated');
      windows.get(mainPage)?.send('zv:sessionLost');
      await within(closed, LONGEST_CLOSING);
      windows.showAndFocus(mainPage);
    },
    cookies: shell.cookies,
  });
  takeProxyFrom(() => nativeBridge.currentProxy());
  const { imageGateway, staticImageHost, promotionAddress, diagramServer } = settings;
  shell.leadPictures(
    outsidePictures({
      serviceAddress,
      trusted: [imageGateway, staticImageHost, promotionAddress, diagramServer],
      // Read at each call rather than copied, so a later change of the SDK's authorization is
      // taken up.
      authorization: () => SDKService.singleton().authorization,
    }),
  );
  SDKService.singleton().on('serviceBack', () => windows.get(mainPage)?.send('zv:serviceBack'));
  const worker = new WorkerService(shell);
  const monitor = loadOptional('event monitor', loadEventMonitor);
  const renderStore = new RenderStore();
  followUse(renderStore, () => windows.get(mainPage)?.send('zv:reopened'));
  const uiService = new UiService({ shell, windows, external, createPlayer, renderStore });
  return {
    nativeBridge,
    sdkService: memorize(() => nativeBridge.sdk()),
    autoLauncherService,
    fsService: new FileService({
      dialogs: shell.dialogs,
      system: shell.system,
      // Gives `undefined` when none of the client's windows has the focus.
      focusedWindow: () => shell.windows().find((window) => window.isFocused()),
    }),
    external,
    windows,
    uiService,
    upgradeService: createUpgradeService({
      shell,
      openUpdateWindow: () => uiService.update(),
      uid: signedInNumber,
      renderStore,
    }),
    renderNotice: new RenderNotice(windows, shell.messages, mainPage),
    reportService: new ReportService(windows, mainPage),
    renderStore,
    worker,
    preferences: new Preferences(worker, enviroment.downloadPath),
    monitor,
    shellNotifier: new ShellNotifier(
      monitor,
      () => windows.get(mainPage)?.window.getNativeHandle() ?? '',
    ),
    pasteService: loadOptional('file clipboard', loadFileClipboard),
  };
}

/**
 * `||` lets an empty `uin` give way to `uid`, too. Without login info the empty object yields
 * `undefined` for both, so the result is `undefined` rather than an exception.
 */
function signedInNumber(): string | undefined {
  const { uin, uid } = (mainGlobals.loginInfo ?? {}) as Partial<LoginInfo>;
  return uin || uid;
}

/** A system's own module that may be missing: the client works without it. */
function loadOptional<Module>(name: string, load: () => Module): Module | undefined {
  // Catches what `load` throws while it runs; a loader that returned a promise would need its
  // rejection handled elsewhere.
  try {
    return load();
  } catch (error) {
    logger.error(`the ${name} can't be loaded: ${String(error)}`);
    return undefined;
  }
}
