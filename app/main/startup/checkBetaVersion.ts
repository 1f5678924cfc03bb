import type { Shell } from '@shell';
import { delay, endProcess, findProcesses, logger } from '../common';
import { checkMacOutdatedVersion, removeMacBundle } from '../application/checkOutdatedVersion';
import { productPage } from './productPages';

const LATER = 5000;

/** macOS: ends running beta copies of the client, and removes installed ones later. */
export async function checkBetaVersion(shell: Shell): Promise<void> {
  let isBeta = false;
  try {
    for (const { pid, ppid, bin } of await findProcesses('ZyvoApp')) {
      if (!bin.includes('ZyvoApp.app')) continue;
      if (pid === process.pid) isBeta = true;
      else if (ppid !== process.pid) endProcess(pid, 'SIGKILL');
    }
  } catch (error) {
    logger.error(`check beta version error ${String(error)}`);
    return;
  }
  if (isBeta) delay(leaveBeta, LATER)(shell);
  else delay(() => void removeCopies(shell), LATER)();
}

function leaveBeta(shell: Shell): void {
  tell(shell, '当前版本为Beta版，请前往官网下载最新版本');
  void shell.system.openExternal(productPage('download'));
  shell.application.quit();
}

async function removeCopies(shell: Shell): Promise<void> {
  const copies = await checkMacOutdatedVersion('/Applications', process.execPath).catch(() => []);
  await Promise.all(
    copies.map(async (path) => {
      try {
        await removeMacBundle(path);
        logger.info(`REMOVE Outdated Beta Version in ${path} SUCCESS`);
      } catch (error) {
        logger.error(`REMOVE Outdated Beta Version in ${path} FAILED: ${String(error)}`);
        tell(shell, '检测到MorvaneZyvoBeta版，请前往应用程序手动删除');
      }
    }),
  );
}

function tell(shell: Shell, detail: string): void {
  void shell.dialogs.showMessageBox({ message: '提示', detail, buttons: ['确认'], cancelId: 0 });
}
