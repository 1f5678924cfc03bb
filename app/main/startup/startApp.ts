import { join } from 'node:path';
import { ownServiceMoves } from '@base/client/chosenService';
import { clientCommand } from '@base/client/installation';
import { readSettings } from '@base/settings';
import { createShell, type Shell } from '@shell';
import { enviroment, execPath, logger } from '../common';
import { keepEarlyLinks } from '../links/earlyLink';
import { quitForOtherService } from './quitOnSignals';

/**
 * Brings the client up as the only one of its user. The browser takes longest, and what it can do
 * without is loaded while it starts: here belongs no import that it doesn't need.
 */
export async function startApp(): Promise<void> {
  const shell = openShell();
  keepEarlyLinks(shell.application);
  quitForOtherService(shell.application);
  if (shell.headless) console.log('There is no display: the client runs without visible windows.');
  if (process.platform === 'darwin') {
    const { checkBetaVersion } = await import('./checkBetaVersion');
    await checkBetaVersion(shell);
  }
  // Who waits for it hears of a failure.
  shell.application.whenReady().catch(() => {});
  const { bringUp } = await import('./bringUp');
  await bringUp(shell);
}

function openShell(): Shell {
  const { pagesOrigin, serviceAddress, browser, debugPort } = readSettings();
  const shell = createShell({
    name: enviroment.appName,
    title: 'Zyvo',
    version: enviroment.version_,
    dataFolder: join(enviroment.localPath, 'shell'),
    pagesFolder: join(execPath(), '..', 'renderer'),
    origin: pagesOrigin,
    startCommand: clientCommand(),
    localServices: [serviceAddress],
    cookiesOf: serviceAddress,
    serviceMoves: ownServiceMoves,
    browser,
    debugPort: debugPort || undefined,
    log: (line) => logger.info(`[shell] ${line}`),
  });
  enviroment.connect({
    downloadsFolder: () => shell.application.getPath('downloads'),
    primaryDisplaySize: () => {
      const { width, height } = shell.system.primaryDisplay().bounds;
      return { width, height };
    },
  });
  return shell;
}
