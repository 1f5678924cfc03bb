import { bridge } from '../bridge';
import { constants } from './constants';

/** The address of a web page of the service. */
export function serviceAddress(path: string): string {
  const origin = bridge().env?.serviceAddress ?? `${constants.PROTOCOL}//${constants.DOMAIN}`;
  return new URL(path, origin).href;
}
