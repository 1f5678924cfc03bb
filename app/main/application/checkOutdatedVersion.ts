import { execFile, spawn } from 'node:child_process';
import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Dialogs } from '@shell/api';
import { endProcess, findProcesses, logger } from '../common';

const BUNDLE = 'zyvoapp.app';
const BUNDLE_IDENTIFIER = 'com.morvane.mac.zyvo';
const uninstallKey = String.raw`HKLM\SOFTWARE\Microsoft\Windows\CurrentVersion\Uninstall\zyvodisk`;

/** Whether the user wants to be asked no more. */
export interface SkipPreference {
  get(): Promise<boolean>;
  set(skip: boolean): Promise<unknown>;
}

/** Looks for an older client that is installed beside this one and removes it when the user agrees. */
export async function checkOutdatedVersion(
  dialogs: Dialogs,
  skip: SkipPreference,
  platform: NodeJS.Platform = process.platform,
): Promise<void> {
  logger.info('checkOutdateVersion, start');
  const tellItStays = () =>
    void dialogs.showMessageBox({
      message: '提示',
      detail: '卸载失败，请手动卸载旧版本',
      buttons: ['确认'],
    });
  try {
    if (await skip.get()) {
      logger.info('checkOutdateVersion, skip Check');
      return;
    }
    const found = await findOutdated(platform);
    if (found.length === 0) return;
    const { response, checkboxChecked } = await dialogs.showMessageBox({
      message: '提示',
      detail: '检测到旧版本的Zyvo，是否卸载？',
      checkboxLabel: '不再询问',
      checkboxChecked: false,
      buttons: ['确认', '取消'],
      cancelId: 1,
    });
    if (checkboxChecked) await skip.set(true);
    if (response !== 0) return;
    if (platform === 'darwin') await doMacUinstallAction(found, tellItStays);
    else doWinUninstallAction(found, tellItStays);
  } catch (error) {
    logger.error(`Checkout Outdated Version ERROR: ${String(error)}`);
  }
}

function findOutdated(platform: NodeJS.Platform): Promise<string[]> {
  if (platform === 'darwin') return checkMacOutdatedVersion('/Applications', process.execPath);
  return platform === 'win32' ? checkWinOutdateVersion() : Promise.resolve([]);
}

/** Bundles of an older client in the folder; the one that runs is never among them. */
export async function checkMacOutdatedVersion(folder: string, ownPath: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const bundles: string[] = [];
  for (const entry of entries) {
    const path = join(folder, entry.name);
    if (!entry.isDirectory() || entry.name.toLowerCase() !== BUNDLE) continue;
    if (ownPath.toLowerCase().includes(path.toLowerCase())) continue;
    if ((await bundleIdentifier(path)) === BUNDLE_IDENTIFIER) bundles.push(path);
  }
  return bundles;
}

/** The command that uninstalls an older client, when the registry names one. */
export async function checkWinOutdateVersion(): Promise<string[]> {
  logger.info('checkWinOutdateVersion start');
  try {
    const query = ['query', uninstallKey, '/v', 'UninstallString', '/reg:32'];
    const { stdout } = await promisify(execFile)('reg', query, { windowsHide: true });
    const command = /UninstallString\s+REG_\w+\s+(.+)/.exec(stdout)?.[1]?.trim();
    return command ? [command.replace(/^"(.*)"$/, '$1')] : [];
  } catch {
    return [];
  }
}

/** Ends the bundles' programs and deletes them; `failed` is called once for each that stays. */
export async function doMacUinstallAction(paths: string[], failed: () => void): Promise<void> {
  for (const { pid, bin } of await findProcesses('ZyvoApp')) {
    if (pid === process.pid || !paths.some((path) => bin.startsWith(path))) continue;
    endProcess(pid);
  }
  await Promise.all(
    paths.map(async (path) => {
      try {
        await removeMacBundle(path);
        logger.info(`REMOVE Outdated Version in ${path} SUCCESS`);
      } catch (error) {
        logger.error(`REMOVE Outdated Version in ${path} FAILED: ${String(error)}`);
        failed();
      }
    }),
  );
}

/** The packed runtime goes first: some systems take it for a folder, which then can't be deleted. */
export async function removeMacBundle(path: string): Promise<void> {
  const resources = join(path, 'Contents', 'Resources');
  const archives = (await readdir(resources).catch(() => [])).filter((name) =>
    /\.asar$/.test(name),
  );
  for (const archive of archives) await rm(join(resources, archive), { force: true });
  await rm(path, { recursive: true });
}

/** Starts each uninstaller silently; `failed` is called once for each that doesn't start. */
export function doWinUninstallAction(commands: string[], failed: () => void): void {
  for (const command of commands) {
    const child = spawn(command, ['/S'], { detached: true, stdio: 'ignore' });
    child.once('error', (error) => {
      logger.error(`uninstall  FAILED: ${String(error)}`);
      failed();
    });
    child.unref();
  }
}

async function bundleIdentifier(bundle: string): Promise<unknown> {
  try {
    const text = await readFile(join(bundle, 'Contents', 'Info.plist'), 'utf8');
    const { parse } = await import('plist');
    return (parse(text) as Record<string, unknown>).CFBundleIdentifier;
  } catch {
    return undefined;
  }
}
