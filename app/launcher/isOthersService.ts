import { existsSync } from 'node:fs';
import { wasFound } from '@base/client/chosenService';
import { ownServiceAddress, type Settings } from '@base/settings';
import { isOthersPlace, type Place } from '@base/socketOwner';
import { answers } from './answers';

const OWN_ENDS_WITHIN = 5000;

/**
 * Whether a service of this machine is somebody else's to start, with their data: the one that runs there, or
 * that did when this client last came to it. A new one in its place would be an empty drive.
 */
export async function isOthersService(
  address: string,
  place: Place,
  { applicationData, serviceData }: Pick<Settings, 'applicationData' | 'serviceData'>,
): Promise<boolean> {
  const isOwnAddress = address === ownServiceAddress(applicationData);
  // Another user there is a stranger, whom nobody has named.
  if (isOwnAddress && isOthersPlace(place)) return false;
  if (!(await answers(place))) return wasFound(applicationData, address);
  if (isOwnAddress) return !(await isInUse(serviceData, 0));
  // The own one may just be ending, there or elsewhere, after the client before this one.
  await isInUse(serviceData, OWN_ENDS_WITHIN);
  return answers(place);
}

/** Whether a service runs with the data folder. */
async function isInUse(folder: string, longestWait: number): Promise<boolean> {
  if (!existsSync(folder)) return false;
  const { claimFolder, FolderInUse } = await import('@base/claimFolder');
  const usualRights = process.umask();
  try {
    claimFolder(folder, longestWait).close();
    return false;
  } catch (error) {
    // What else is wrong with the folder, its service says.
    return error instanceof FolderInUse;
  } finally {
    process.umask(usualRights);
  }
}
