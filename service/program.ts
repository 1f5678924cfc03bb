/*
 * Starts the service from the settings and runs it until a signal comes. The folder is claimed
 * before the service starts on it and released after the service has closed. A failed start is
 * logged, turned by `describeFailure` into an exit code and a reason for the user, and ends the
 * process.
 */
import { DATA_IS_NEWER, FOLDER_IS_IN_USE } from '@base/serviceEnds';
import { readSettings } from '@base/settings';
import { isLocalName } from '@base/settings/localAddress';
import { claimFolder, FolderInUse } from '@base/claimFolder';
import { startService, type ServiceOptions } from './service';
import { NewerDatabase } from './store/migrations';

/** Runs the drive service at the address of the settings until the process is told to end. */
export async function runService(options: Partial<ServiceOptions> = {}): Promise<void> {
  const { serviceAddress, serviceData, trustedSites, mailServer, mostMailsADay, outsideHosts } =
    readSettings();
  const { hostname, port, protocol, origin } = new URL(serviceAddress);
  const start = async () => {
    const claim = claimFolder(serviceData);
    // `URL` leaves out a scheme's default port, so an https address without one gives an empty
    // string, then 0, then 443. `options` comes last and overrides the settings.
    const service = await startService({
      dataFolder: serviceData,
      host: isLocalName(hostname) ? '127.0.0.1' : hostname,
      port: Number(port) || (protocol === 'https:' ? 443 : 80),
      address: origin,
      partnerSites: trustedSites.split(',').filter(Boolean),
      mailServer,
      mostMailsADay,
      outsideHosts: outsideHosts.split(',').filter(Boolean),
      log: (line) => console.error(`${new Date().toISOString()} ${line}`),
      ...options,
    });
    return { claim, service };
  };
  const { claim, service } = await start().catch((error: Error) => {
    console.error(`The drive service cannot start at ${serviceAddress}: ${error.message}`);
    const [code, reason] = describeFailure(error, serviceData);
    // With a channel to a parent process, the exit can wait in the callback until the message is
    // out; without `send` it happens at once.
    const end = () => process.exit(code);
    // A launcher shows it to the user.
    if (!process.send?.(reason, undefined, undefined, end)) end();
    // Never settles, so the lines below don't run while the exit is pending.
    return new Promise<never>(() => {});
  });
  console.log(`The drive service listens at ${serviceAddress}`);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => {
      void service.close().then(() => {
        claim.close();
        process.exit(0);
      });
    });
  }
}

function describeFailure(error: Error, folder: string): [code: number, reason: string] {
  if (error instanceof NewerDatabase) {
    return [DATA_IS_NEWER, '网盘数据由更新的版本写入，请安装新版本后再打开'];
  }
  if (error instanceof FolderInUse) {
    const reason = `数据文件夹 ${folder} 正被另一个网盘服务使用，请先退出该服务，或退出启动它的客户端`;
    return [FOLDER_IS_IN_USE, reason];
  }
  // An error without a code matches none of the cases below and ends with 1 and its own message.
  const { code } = error as NodeJS.ErrnoException;
  if (code === 'EADDRNOTAVAIL') {
    const ways = '请运行 npm run manage network on 换用现在的地址，或 npm run manage network off';
    return [1, `本机已没有供他人访问的那个网络地址。${ways}`];
  }
  const isFull = ['SQLITE_FULL', 'ENOSPC'].includes(code ?? '');
  return [1, isFull ? '磁盘已满，请先腾出空间' : error.message];
}
