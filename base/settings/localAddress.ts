import { lookup, type LookupOptions } from 'node:dns';
import { BlockList, isIPv6 } from 'node:net';

type Found = (error: NodeJS.ErrnoException | null, address: string, family: number) => void;
type FoundAll = (
  error: NodeJS.ErrnoException | null,
  addresses: { address: string; family: number }[],
) => void;

/** The unspecified addresses lead there as well. */
const loopback = new BlockList();
loopback.addSubnet('127.0.0.0', 8);
loopback.addSubnet('0.0.0.0', 8);
loopback.addSubnet('::', 127, 'ipv6');

/** Names that mean this machine everywhere, but are not known to every system's resolver. */
export function isLocalName(host: string): boolean {
  return /(^|\.)localhost$/.test(host);
}

/** Whether the name or address means this machine, to which no proxy leads back. */
export function isThisMachine(host: string): boolean {
  return isLocalName(host) || isLoopback(host.replace(/^\[|\]$/g, ''));
}

export function isLoopback(address: string): boolean {
  return loopback.check(address, isIPv6(address) ? 'ipv6' : 'ipv4');
}

/** A `lookup` for Node's http and net modules. */
export function lookupAddress(
  hostname: string,
  options: LookupOptions,
  callback: Found | FoundAll,
): void {
  if (!isLocalName(hostname)) {
    lookup(hostname, options, callback as never);
    return;
  }
  const address = { address: '127.0.0.1', family: 4 };
  if (options.all) (callback as FoundAll)(null, [address]);
  else (callback as Found)(null, address.address, address.family);
}
