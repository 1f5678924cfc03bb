import { readSettings } from '../app/settings';
import { startService } from './service';

/** The program: runs the drive service at the address of the settings until it is told to end. */
const { serviceAddress, serviceData } = readSettings();
const { hostname, port } = new URL(serviceAddress);
const isThisMachine = hostname === 'localhost' || hostname.endsWith('.localhost');

const service = await startService({
  dataFolder: serviceData,
  host: isThisMachine ? '127.0.0.1' : hostname,
  port: Number(port || 80),
  address: new URL(serviceAddress).origin,
  log: (line) => console.error(`${new Date().toISOString()} ${line}`),
}).catch((error: Error) => {
  console.error(`The drive service cannot start at ${serviceAddress}: ${error.message}`);
  process.exit(1);
});
console.log(`The drive service listens at ${serviceAddress}`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void service.close().then(() => process.exit(0)));
}
