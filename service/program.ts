import { DATA_IS_NEWER } from '@base/dataIsNewer';
import { readSettings } from '@base/settings';
import { claimFolder } from './claimFolder';
import { startService, type ServiceOptions } from './service';
import { NewerDatabase } from './store/migrations';

/** Runs the drive service at the address of the settings until the process is told to end. */
export async function runService(options: Partial<ServiceOptions> = {}): Promise<void> {
  const { serviceAddress, serviceData, trustedSites, mailServer, outsideHosts } = readSettings();
  const { hostname, port, protocol, origin } = new URL(serviceAddress);
  const isThisMachine = hostname === 'localhost' || hostname.endsWith('.localhost');
  const start = async () => {
    const claim = claimFolder(serviceData);
    const service = await startService({
      dataFolder: serviceData,
      host: isThisMachine ? '127.0.0.1' : hostname,
      port: Number(port) || (protocol === 'https:' ? 443 : 80),
      address: origin,
      partnerSites: trustedSites.split(',').filter(Boolean),
      mailServer,
      outsideHosts: outsideHosts.split(',').filter(Boolean),
      log: (line) => console.error(`${new Date().toISOString()} ${line}`),
      ...options,
    });
    return { claim, service };
  };
  const { claim, service } = await start().catch((error: Error) => {
    console.error(`The drive service cannot start at ${serviceAddress}: ${error.message}`);
    process.exit(error instanceof NewerDatabase ? DATA_IS_NEWER : 1);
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
