import { spawnSync } from 'node:child_process';
import { cp } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { chooseService } from '@base/client/chosenService';
import { readSettings } from '@base/settings';
import { execPath } from '../common';
import { readManifest } from '@base/client/manifest';
import { Installation } from '@base/client/installation';

/**
 * Installs the unpacked client that this program belongs to, or makes it the next version of an
 * installed one: `node out/installer.js [folder]`. Installs what the system lacks, or says how to.
 */
const unpacked = resolve(execPath(), '..');
const { productName = '', version = '', service } = readManifest(unpacked);
const data = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
const installation = new Installation(resolve(process.argv[2] ?? join(data, productName)));

spawnSync(process.execPath, [join(execPath(), 'clientPackages.js')], { stdio: 'inherit' });
const origin = process.env.ZYVO_SERVICE || service;
if (origin) chooseService(readSettings().applicationData, origin);
if (installation.current === version) {
  console.log(`版本 ${version} 已安装在 ${installation.folder}`);
} else {
  const staging = await installation.makeStaging();
  await cp(unpacked, staging, { recursive: true });
  await installation.switchTo(version, staging);
  console.log(`版本 ${version} 安装完成，启动命令：${installation.starter}`);
}
