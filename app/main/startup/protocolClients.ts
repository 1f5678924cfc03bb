/*
 * Handles links of the client's scheme in two stages. setupProtocolClients runs before the sign-in
 * is done and builds a Client with one list of processors for downloads and one for videos.
 * registerProtocolApp runs once the application exists, and gives that same Client the hooks for
 * leaving and relaunching and one more processor.
 */
import { release } from 'node:os';
import type { Shell } from '@shell';
import type { ZyvoApp } from '../application';
import { enviroment, logger } from '../common';
import {
  Client,
  METHOD_DOWNLOAD,
  METHOD_PLAYVIDEO,
  ProtocolDownloader,
  ProtocolGeneralThrottle,
  ProtocolLoginChecker,
  ProtocolNativeActivator,
  ProtocolPlayVideoLoginChecker,
  ProtocolShareKeyThrottle,
  ProtocolVideoPlayer,
  ProtocolWindowActivator,
  SCHEME_ZYVO,
  type ApplicationHooks,
} from '../links';
import { mainGlobals } from './mainGlobals';
import type { Services } from './services';

/**
 * Compared with the Darwin kernel's major version, not that of macOS: a release of "20.6.0" parses
 * to 20.
 */
const BIG_SUR = 20;

/** Takes links from here on; those that need the account or the main window wait for them. */
export function setupProtocolClients({ application }: Shell, services: Services): Client {
  const { nativeBridge, renderStore: store, renderNotice, reportService, windows } = services;
  // A function, because the login info isn't settled yet when the processors are made.
  const account = () => nativeBridge.loginInfo();
  const checkerParts = { store, notice: renderNotice, account };
  const reports = {
    report: reportService.report.bind(reportService),
    ulmo: reportService.ulmo.bind(reportService),
    release: mainGlobals.sentryVer ?? '',
  };
  // The main window is looked up at each send. While there is none, the message is dropped.
  const send = (channel: string, payload: unknown) =>
    windows.get(enviroment.mainPage)?.send(channel, payload);
  return new Client(
    SCHEME_ZYVO,
    {
      [METHOD_DOWNLOAD]: [
        new ProtocolNativeActivator(nativeBridge),
        new ProtocolLoginChecker(checkerParts),
        new ProtocolGeneralThrottle(2),
        new ProtocolShareKeyThrottle(10),
        new ProtocolDownloader(store, send),
      ],
      [METHOD_PLAYVIDEO]: [
        new ProtocolNativeActivator(nativeBridge),
        new ProtocolPlayVideoLoginChecker(checkerParts, reports),
        new ProtocolGeneralThrottle(2),
        new ProtocolVideoPlayer(store, send),
      ],
    },
    application,
  );
}

/** From here on a link can switch the account and bring the main window forward. */
export function registerProtocolApp(
  client: Client,
  zyvoApp: ZyvoApp,
  { preferences }: Services,
): void {
  const hooks: ApplicationHooks = {
    mayLeave: () => zyvoApp.mayLeave(),
    relaunch: () => void zyvoApp.logout(),
  };
  if (process.platform === 'darwin' && Number.parseInt(release(), 10) >= BIG_SUR) {
    logger.info('[client] BIG SUR!! use custom relaunch in preference');
    hooks.addRelaunchOptions = (options) =>
      void preferences.setBigSurCustomRelaunchOptions(JSON.stringify(options));
    hooks.getRelaunchOptions = async () => {
      const stored = await preferences.getBigSurCustomRelaunchOptions();
      if (!stored) return undefined;
      // Deleted before use, so the kept options serve one relaunch and don't return at a later
      // start.
      await preferences.deleteBigSurCustomRelaunchOptions();
      return JSON.parse(stored) as string[];
    };
  }
  client.registerApp(hooks).catch((error: unknown) => {
    logger.error(`[client] the kept relaunch options can't be read: ${String(error)}`);
  });
  // Added this late because it needs the application, and for downloads alone.
  client.addProcessor(METHOD_DOWNLOAD, new ProtocolWindowActivator(zyvoApp));
}
