import { sizeText } from '@base/sizeText';
import { decodeComponent } from './escapeHelpers';
import { date, pad, prettyDate } from './formatDate';

/** Values as the texts that windows show or send. */
export const format = { date, prettyDate, longTime, size, param, query, money, phone };

/** A duration as "MM:SS", from one hour on "HH:MM:SS", or by a pattern of "hh", "mm" and "ss". */
function longTime(seconds: number, pattern?: string): string {
  const hours = pad(Math.floor(seconds / 3600));
  const minutes = pad(Math.floor((seconds % 3600) / 60));
  const rest = pad(Math.floor(seconds % 60));
  if (pattern) return pattern.replace('hh', hours).replace('mm', minutes).replace('ss', rest);
  return hours === '00' ? `${minutes}:${rest}` : `${hours}:${minutes}:${rest}`;
}

/** A count of bytes like "1.5 MB"; "-" for what is no count. */
function size(bytes: unknown, decimalDigits: unknown = 2, withB = true): string {
  if (typeof bytes !== 'number' || Number.isNaN(bytes) || bytes < 0) return '-';
  const digits = Number.parseInt(String(decimalDigits), 10);
  const text = sizeText(bytes, digits >= 0 ? digits : 2);
  return withB ? text : text.replace(/(?<=[KMGT])B/, '');
}

function param(
  record: Record<string, unknown> | null | undefined,
  separator = '&',
  encode = false,
): string {
  const pieces: string[] = [];
  // Inherited keys belong to the text too.
  for (const key in record) {
    const value = String(record[key]);
    pieces.push(`${key}=${encode ? encodeURIComponent(value) : value}`);
  }
  return pieces.join(separator);
}

/** A parameter of the page's own address; null when it isn't there. */
function query(key: string, decode = false): string | null {
  const name = key.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  const found = new RegExp(`(?:^|&)${name}=([^&]*)`, 'i').exec(window.location.search.slice(1));
  if (!found) return null;
  return decode ? decodeComponent(found[1]!) : found[1]!;
}

function money(
  amount?: number | null,
  places?: number,
  symbol = '',
  thousand = ',',
  decimal = '.',
) {
  const value = Number(amount) || 0;
  const digits = Number.isNaN(Math.abs(places ?? Number.NaN)) ? 2 : Math.abs(places!);
  const [whole, fraction] = Math.abs(value).toFixed(digits).split('.');
  const grouped = whole!.replace(/\B(?=(\d{3})+$)/g, () => thousand);
  return `${symbol}${value < 0 ? '-' : ''}${grouped}${fraction ? decimal + fraction : ''}`;
}

/** A phone number without its middle digits. */
function phone(number: string | number): string {
  const text = String(number);
  return text.length < 11 ? text : `${text.slice(0, 3)}****${text.slice(7)}`;
}
