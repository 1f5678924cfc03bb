/*
 * Writes or removes the file that tells the service which address to use from its next start. The
 * words and the machine's addresses are checked at once; the file is touched when the returned
 * work runs.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { networkInterfaces } from 'node:os';
import { dirname } from 'node:path';
import { ownServiceAddress, ownServiceFile, readSettings } from '@base/settings';
import type { Store } from '../store';
import type { Work } from './order';

/** Whether other machines reach the service, from its next start on. */
export function setNetwork(_store: Store, words: string[]): Work {
  const [choice = ''] = words.splice(0, 1);
  const { applicationData } = readSettings();
  const file = ownServiceFile(applicationData, 'host');
  if (choice === 'off') {
    return () => {
      rmSync(file, { force: true });
      return 'From the next start on, only this machine reaches the service.';
    };
  }
  // Leaves the IPv4 addresses that other machines could use; loopback is internal and falls out.
  const addresses = Object.values(networkInterfaces())
    .flatMap((each) => each ?? [])
    .filter(({ internal, family }) => !internal && family === 'IPv4')
    .map(({ address }) => address);
  // "on" takes the first address found. Without any network that is undefined, and a mistyped
  // address finds nothing, so both end in the error below.
  const host = choice === 'on' ? addresses[0] : addresses.find((address) => address === choice);
  if (!host) {
    const known = addresses.join(', ') || 'none: it is in no network';
    throw new Error(`Expected on, off or an address of this machine (${known}), got "${choice}"`);
  }
  return () => {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    writeFileSync(file, host);
    // Asked after the file is written, so that the answer can reflect the new host.
    const address = ownServiceAddress(applicationData);
    return `From the next start on, the service is at ${address}. Others open their clients with it:
  ZYVO_SERVICE=${address} ./start`;
  };
}
