import { isMailAddress, splitAddresses } from '@kit';

/** Each once; nothing when there is none, or one of them is no address. */
export function receiversOf(field: string): string[] | undefined {
  const parts = splitAddresses(field);
  return parts.length > 0 && parts.every(isMailAddress) ? [...new Set(parts)] : undefined;
}

export function withReceiver(field: string, address: string): string {
  const parts = splitAddresses(field);
  return fieldOf(parts.includes(address) ? parts : [...parts, address]);
}

export function withoutReceiver(field: string, address: string): string {
  return fieldOf(splitAddresses(field).filter((each) => each !== address));
}

/** The address takes the place of what is being typed. */
export function withPicked(field: string, address: string): string {
  return withReceiver(fieldOf(splitAddresses(field).slice(0, -1)), address);
}

function fieldOf(parts: string[]): string {
  return parts.map((part) => `${part};`).join('');
}
