import type { RequestSpace } from '@protocol';
import { accountRequests } from './accountRequests';
import { addressRequests } from './addressRequests';
import { BaseService } from './baseService';
import { documentRequests } from './documentRequests';
import { feedRequests } from './feedRequests';
import { folderRequests } from './folderRequests';
import { libraryRequests } from './libraryRequests';
import { offlineRequests } from './offlineRequests';
import { recycleRequests } from './recycleRequests';
import { safeboxRequests } from './safeboxRequests';
import { sharedItemRequests } from './sharedItemRequests';

export type { SuffixGroup } from './libraryRequests';

export type DiskService = ReturnType<typeof createDiskService>;

/**
 * The requests of the drive and of the services around it. Every method answers at once with a
 * promise, or with a result that may come twice; failures are `SdkError` records, passed on as
 * they came.
 */
export function createDiskService(space: RequestSpace) {
  const service = new BaseService(space);
  return Object.assign(service, {
    ...accountRequests(service),
    ...addressRequests(service),
    ...documentRequests(service),
    ...feedRequests(service),
    ...folderRequests(service),
    ...libraryRequests(service),
    ...offlineRequests(service),
    ...recycleRequests(service),
    ...safeboxRequests(service),
    ...sharedItemRequests(service),
  });
}
