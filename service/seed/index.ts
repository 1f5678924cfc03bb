import { giveOrder } from '../orders';
import type { Seeded } from './fillDrive';

/** Fills the account's drive with samples, whether a service runs with the data folder or not. */
export function seedAccount(
  dataFolder: string,
  account: string | undefined,
  password: string,
  nickname: string,
): Promise<Seeded> {
  return giveOrder(dataFolder, 'seed', { account, password, nickname });
}
