import type { Shell } from '@shell';
import { errorWrap, logger, withoutSecrets } from '../common';
import { connectCompanionHost, openCompanionChannels, shellUpload } from '../companions';
import { earlyStarts } from '../links';
import { InitReporter } from '../reporters';
import { openAgainAfterCrashes } from './browserCrashes';
import { LaunchFlag, LaunchGate } from './launchGate';
import { mainGlobals } from './mainGlobals';
import { InitProcessEnvironment } from './processEnvironment';
import { quitOnSignals } from './quitOnSignals';
import { onStartupError } from './startupError';
import { StartTimes } from './startTimes';

/** The login program and the rest of the main process come up; the launch begins when both can be used. */
export async function bringUp(shell: Shell): Promise<void> {
  const fail = (error: unknown): void => void onStartupError(shell, error);
  let launch: () => Promise<void>;
  const gate = new LaunchGate(() => {
    launch().catch(fail);
  });
  import('./launch').then((module) => {
    const times = new StartTimes();
    launch = () => module.launchAfterAppReadyAndGetLock(shell, times);
    logger.info(`app ready start ${gate.value}`);
    gate.add(LaunchFlag.ready);
  }, fail);
  try {
    await checkSingletonAndLaunch(shell, gate, fail);
  } catch (error) {
    console.error(`the Init err ${String(error)}`);
    fail(error);
  }
}

async function checkSingletonAndLaunch(
  shell: Shell,
  gate: LaunchGate,
  fail: (error: unknown) => void,
): Promise<void> {
  const { application } = shell;
  if (!(await application.requestSingleInstanceLock())) return application.exit();
  application.whenReady().then(() => logger.info('the browser is ready'), fail);
  connectCompanionHost({
    isSignedIn: () => mainGlobals.loginInfo !== undefined,
    quit: () => application.quit(),
    openPath: (path) => void shell.system.openPath(path),
    onWillQuit: (listener) => void application.once('will-quit', listener),
  });
  openCompanionChannels();
  // Taken here and not by the window, which would ask again each time it is loaded.
  shellUpload.emitUpload(process.argv);
  logger.info('Get the Lock success,the app is start xx!!');
  await prepareProcess();
  const startedAgain = (argv: string[]): void => {
    logger.error(`[global] second-instance:${withoutSecrets(argv).join()}`);
    // Paths that come while the user signs in wait there until the window can take them.
    shellUpload.emitUpload(argv);
    mainGlobals.zyvoApp?.startedAgain();
  };
  earlyStarts.forEach(startedAgain);
  application.on('second-instance', startedAgain);
  quitOnSignals(application);
  openAgainAfterCrashes(shell);
  logger.info(`checkSingletonAndLaunch start launchAfterAppReadyAndGetLock ${gate.value}`);
  gate.add(LaunchFlag.lock);
}

async function prepareProcess(): Promise<void> {
  logger.info('the app start to InitProcessEnvironment');
  let started = performance.now();
  await InitProcessEnvironment().catch((error: unknown) => {
    const { message } = errorWrap(error);
    logger.error(`InitProcessEnvironment error ${String(error)}, message ${message}`);
  });
  logger.info(
    `the app InitProcessEnvironment success cost ${Math.round(performance.now() - started)}`,
  );
  started = performance.now();
  Object.assign(mainGlobals, InitReporter());
  logger.info(`the app InitReporter success cost ${Math.round(performance.now() - started)}`);
}
