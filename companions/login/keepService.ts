import { chooseService, chosenService, noteFound, wasFound } from '@base/client/chosenService';
import { KEPT_SERVICE } from '@base/http';
import { ownServiceAddress, type Settings } from '@base/settings';
import type { AccountService } from './accountService';

/**
 * Later starts go to the service of this one, too, once one of ours has answered there. Of one that the launcher
 * keeps, it knows that itself.
 */
export async function keepService(
  accounts: Pick<AccountService, 'answered'>,
  { applicationData, serviceAddress }: Pick<Settings, 'applicationData' | 'serviceAddress'>,
): Promise<void> {
  if (process.env[KEPT_SERVICE]) return;
  const isNoted = wasFound(applicationData, serviceAddress);
  const isOwnAddress = serviceAddress === ownServiceAddress(applicationData);
  if (isNoted && (isOwnAddress || chosenService(applicationData) === serviceAddress)) return;
  await accounts.answered();
  noteFound(applicationData, serviceAddress);
  if (!isOwnAddress) chooseService(applicationData, serviceAddress);
}
