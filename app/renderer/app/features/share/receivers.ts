/** The text of the receiver field: addresses, separated by ";". */
const MAIL_ADDRESS = /^[\w-]+(\.[\w-]+)*@[a-z\d]+(-[a-z\d]+)*\.[a-z]{2,6}$/i;

export function isMailAddress(text: string): boolean {
  return MAIL_ADDRESS.test(text);
}

/** Nothing when there is none, or one of them is no address. */
export function receiversOf(field: string): string[] | undefined {
  const parts = partsOf(field);
  return parts.length > 0 && parts.every(isMailAddress) ? parts : undefined;
}

export function withReceiver(field: string, address: string): string {
  const parts = partsOf(field);
  return fieldOf(parts.includes(address) ? parts : [...parts, address]);
}

export function withoutReceiver(field: string, address: string): string {
  const parts = partsOf(field);
  const place = parts.indexOf(address);
  return fieldOf(place < 0 ? parts : parts.toSpliced(place, 1));
}

/** The address takes the place of what is being typed. */
export function withPicked(field: string, address: string): string {
  return withReceiver(fieldOf(partsOf(field).slice(0, -1)), address);
}

function partsOf(field: string): string[] {
  return field.split(';').filter(Boolean);
}

function fieldOf(parts: string[]): string {
  return parts.map((part) => `${part};`).join('');
}
