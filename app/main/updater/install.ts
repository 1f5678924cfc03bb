/*
 * Brings an unpacked client into an installation folder and makes it the current version. If that
 * version is current already, the copy and the switch are left out, while the packages script, the
 * choice of the service and the starter have their turn all the same.
 */
import { spawnSync } from 'node:child_process';
import { cp } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { chooseService } from '@base/client/chosenService';
import { Installation } from '@base/client/installation';
import type { Manifest } from '@base/client/manifest';
import { readSettings } from '@base/settings';

/** Installs the unpacked client, or makes it the next version of an installed one. */
export async function install(unpacked: string, client: Manifest, folder?: string): Promise<void> {
  const { productName = '', version = '', service } = client;
  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
  const installation = new Installation(resolve(folder ?? join(data, productName)));

  const packages = join(unpacked, 'out', 'clientPackages.js');
  spawnSync(process.execPath, [packages], { stdio: 'inherit' });
  const origin = process.env.ZYVO_SERVICE || service;
  if (origin) chooseService(readSettings().applicationData, origin);
  const isThere = installation.current === version;
  if (!isThere) {
    // The files are copied into a staging folder first, so a copy that breaks off throws before
    // `switchTo` and the current version stays what it was.
    const staging = await installation.makeStaging();
    await cp(unpacked, staging, { recursive: true });
    await installation.switchTo(version, staging);
  }
  // Stands outside the condition, so installing the same version again renews the starter.
  await installation.writeStarter(unpacked);
  const done = isThere ? `已安装在 ${installation.folder}` : '安装完成';
  console.log(`版本 ${version} ${done}，启动命令：${installation.starter}`);
}
