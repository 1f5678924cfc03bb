import { bridge } from '../bridge';

/** The code of this system in usage reports. */
export function getPlatForReport(): 3 | 6 {
  return bridge().platform === 'darwin' ? 3 : 6;
}
