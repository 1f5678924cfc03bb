/*
 * Brings the client from a ready platform to an open main window. Once the folders exist the login
 * request goes out, and the services, link handling and connecting window are set up while it is
 * pending; signIn then waits for the answer. Until the main application exists, a
 * SigningInApplication takes its place for the upgrade service. A failed sign-in goes to
 * onLoginError, while a quit during it simply returns. What holds just for the time of the sign-in
 * is undone by the stop functions kept along the way.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { serviceMark } from '@base/client/chosenService';
import { openOwnDrive } from '@base/client/openOwnDrive';
import { keepFromOthers } from '@base/keepFromOthers';
import { KEPT_SERVICE } from '@base/http';
import { readSettings } from '@base/settings';
import type { Shell } from '@shell';
import type { ZyvoApp } from '../application';
import { enviroment, logger, loggerService } from '../common';
import { ipcInteraction, shellUpload } from '../companions';
import { installShellUploadMenu } from '../companions/shellUploadMenu';
import { preloadService, rememberedSortField } from '../preload';
import { reportWindowError } from '../reporters';
import { installCrashHandlers } from './crashHandlers';
import { sendPathsCommand } from '../updater';
import { createServices, type Services } from './services';
import { onLoginError, type LoginProblem } from './loginError';
import { ConnectingWindow } from './connectingWindow';
import { mainGlobals } from './mainGlobals';
import { createZyvoApp, publishBridge, publishSettings } from './mainWindow';
import { registerProtocolApp, setupProtocolClients } from './protocolClients';
import { signIn } from './signIn';
import { SigningInApplication } from './signingInApplication';
import type { StartTimes } from './startTimes';

/** Signs the user in and opens the main window; what needs no account is made meanwhile. */
export async function launchAfterAppReadyAndGetLock(
  shell: Shell,
  times: StartTimes,
): Promise<void> {
  logger.info('the app start to launchAfterAppReadyAndGetLock');
  // The folders must exist first, because the temp path set next is one of them.
  await createPaths();
  shell.application.setPath('temp', enviroment.tempPath);
  times.foldersExist();
  logger.info(`the app is createPaths success, start login cost ${times.mainInitTime}`);

  // Asked before the services are made, so that the wait for the answer overlaps with that work.
  const firstAnswer = ipcInteraction.login();
  // signIn handles a failure later. Without this empty handler, one that came earlier would count
  // as an unhandled rejection.
  firstAnswer.catch(() => {});
  const services = createServices(shell);
  const stopFollowing = followActivations(shell, services);
  const protocolClient = setupProtocolClients(shell, services);
  const mark = encodeURIComponent(serviceMark());
  // The mark of the service is part of the file name, so uploads left waiting under one mark are
  // not picked up under another.
  const waitingUploads = join(enviroment.localPath, `waitingUploads${mark}.json`);
  shellUpload.takeOver(waitingUploads);
  const handOverUploads = () => shellUpload.handOver(waitingUploads);
  shellUpload.registerStore(services.renderStore);
  // The boxes and the window of an update may come and go while the user signs in.
  const stopOutliving = shell.application.on('window-all-closed', () => {});
  const signingIn = new SigningInApplication([
    ...closesOf(services),
    async () => handOverUploads(),
  ]);
  // Connected for now to the application of the sign-in; openClient connects it again to the main
  // one.
  services.upgradeService.connect(signingIn);
  const { nativeBridge } = services;
  publishSettings(shell, services);
  const ways = {
    openOwnDrive,
    openProxy: () => void openProxy(services),
    quit: () => shell.application.quit(),
  };
  const connecting = new ConnectingWindow(
    shell,
    ways,
    process.env[KEPT_SERVICE] ? '' : readSettings().serviceAddress,
  );
  try {
    await signIn(firstAnswer, { nativeBridge, connecting, signingIn, times });
  } catch (error) {
    // The user has quit already, so the failure needs no message and no new start.
    if (signingIn.hasQuit) return;
    connecting.close();
    return onLoginError(error as LoginProblem, {
      shell,
      switchAccount: () => nativeBridge.logout(),
      beforeRelaunch: handOverUploads,
      closes: closesOf(services),
      forceQuit: () => nativeBridge.forceQuit(),
    });
  }
  // A sign-in can also succeed after the user has quit; the main window must not open then.
  if (signingIn.hasQuit) return;
  stopOutliving();
  times.signedIn();
  logger.info(`the app login success cost ${Date.now() - times.startTime}`);
  const zyvoApp = openClient(shell, services, times, handOverUploads);
  // Not before: the shell ends with its last window.
  connecting.close();
  // It shows what was known before.
  services.windows.close('settings');
  registerProtocolApp(protocolClient, zyvoApp, services);
  stopFollowing();
}

/** Only the login program knows the proxy yet, and what the window shows is saved with it. */
async function openProxy({
  nativeBridge,
  autoLauncherService,
  uiService,
}: Services): Promise<void> {
  // A proxy that can't be read doesn't keep the settings from opening; they just show what was
  // saved.
  const proxy = await nativeBridge.currentProxy().catch(() => undefined);
  // The sign-in may have succeeded during the wait, and launch closes the settings then, so they
  // must not open afterwards.
  if (nativeBridge.isSignedIn()) return;
  if (proxy) autoLauncherService.setHttpProxy(proxy);
  uiService.settings().focus();
}

/**
 * Expects a finished sign-in, since it reads the login info. The bridge is published before the
 * application is made, and its app member stays undefined until mainGlobals.zyvoApp is set below.
 * The crash handlers come after that, because their quit goes through the application.
 */
function openClient(
  shell: Shell,
  services: Services,
  times: StartTimes,
  handOverUploads: () => void,
): ZyvoApp {
  const { nativeBridge, fsService } = services;
  publishBridge(shell, services, times);
  logger.info('the shellUpload startup');
  logger.info('the ShellNotifier startup');
  void startPreload(services);
  tagReporters(nativeBridge.loginInfo().uin);
  // Runs once. The steps are plain calls that nothing waits for; work that takes time belongs in
  // closesOf, whose entries return promises.
  shell.application.once('will-quit', () => {
    logger.info('will-quit start');
    fsService.destroy();
    nativeBridge.upload().destroy();
    shellUpload.destroy();
    nativeBridge.download().destroy();
    logger.info('will-quit end');
  });
  logger.info('the app start up render process');
  const zyvoApp = createZyvoApp(shell, services, closesOf(services), handOverUploads);
  mainGlobals.zyvoApp = zyvoApp;
  services.upgradeService.connect(zyvoApp);
  void services.worker.initialize();
  void installShellUploadMenu(sendPathsCommand());
  // A crash goes to both reporters, a network failure that nobody caught to events alone. Either
  // may be unset, and is then skipped.
  const reportCrash = (error: Error): void => {
    mainGlobals.events?.error(error);
    mainGlobals.faultra_ostrum?.error(error);
  };
  shell.application.on('page-crashed', () => reportCrash(new Error('A page has crashed')));
  installCrashHandlers({
    dialogs: shell.dialogs,
    report: (error) => mainGlobals.events?.error(error),
    reportCrash,
    quit: () => void zyvoApp.quit(),
  });
  shell.messages.on('zv:error', (_sender, message, stack) =>
    reportWindowError(mainGlobals, message, stack),
  );
  return zyvoApp;
}

async function createPaths(): Promise<void> {
  const { logPath, tempPath, cachePath, taskPath, localEditPath, localEditBackupPath } = enviroment;
  const folders = [logPath, tempPath, cachePath, taskPath, localEditPath, localEditBackupPath];
  // With recursive set, a folder that exists already is no error, so each start can run this
  // again. Any other failure rejects and stops the launch.
  await Promise.all(folders.map((folder) => mkdir(folder, { recursive: true })));
  keepFromOthers(enviroment.localPath);
}

/** While the user signs in, activating or starting the client brings the sign-in window forward. */
function followActivations(shell: Shell, { monitor, nativeBridge }: Services): () => void {
  // The window is ordered to the front before the boxes are, so that an open box is not left
  // behind it.
  const comeForward = async (type: number): Promise<void> => {
    await nativeBridge.orderFront(type);
    shell.dialogs.bringForward();
  };
  const stop = shell.application.on('second-instance', () => void comeForward(0));
  const handle = monitor?.registerMonitor?.((type) => void comeForward(type));
  // Undoes both registrations in one call. The monitor and its methods are optional, so there may
  // be no handle to give back.
  return () => {
    stop();
    if (handle !== undefined) monitor?.unregisterMonitor?.(handle);
  };
}

/** The user's record and the first page of the drive are asked for before there is a window. */
function startPreload({ preferences, sdkService, nativeBridge }: Services): Promise<void> {
  const sortField = rememberedSortField(preferences, enviroment.localPath);
  return preloadService.startPreload(sortField, nativeBridge.relq(), sdkService().disk);
}

function tagReporters(uin: string): void {
  // Skips an empty text, "0" and anything that is not a number: Number gives 0 or NaN for them.
  if (!Number(uin)) return;
  mainGlobals.events?.setConfig({ uin });
  mainGlobals.ostrum?.setConfig({ uin });
  mainGlobals.faultra_ostrum?.setConfig({ uid: uin });
  logger.info(`the uin is ${uin}`);
}

/**
 * Returns functions, so nothing closes until the caller runs them. The reporters are looked up
 * when the list is made: one that is unset at that moment is skipped even if it is set later,
 * which is why openClient asks for a new list.
 */
function closesOf({ preferences, uiService, nativeBridge }: Services): (() => Promise<unknown>)[] {
  const { ostrum, faultra_ostrum, events } = mainGlobals;
  return [
    ...[ostrum, faultra_ostrum, events].map((reporter) => async () => reporter?.flush()),
    () => preferences.close(),
    () => uiService.close(),
    () => nativeBridge.close(),
    () => loggerService.shutdown(),
  ];
}
