import {
  chooseService,
  chosenService,
  keepUnmarked,
  noteFound,
  OWN_SERVICE,
} from '@base/client/chosenService';
import { ownServiceAddress, ownServiceFile, readSettings } from '@base/settings';
import { leaveOthersPort } from './leaveOthersPort';

/**
 * The address of the service that the client belongs to: the one that is named now, else the last one that
 * was named and has answered, else the one from which the client was fetched, else that of this machine.
 */
export function findService(
  applicationData: string,
  origin: string | undefined,
  environment = process.env,
): string {
  const own = () => ownServiceAddress(applicationData);
  const { serviceAddress: set } = readSettings({ ...environment, ZYVO_SERVICE: '' });
  const named = environment.ZYVO_SERVICE || (set === own() ? '' : set);
  const belongsTo = chosenService(applicationData) || origin || OWN_SERVICE;
  keepUnmarked(applicationData, belongsTo);
  const address = named || belongsTo;
  const isOwn = address === OWN_SERVICE || address === own();
  // Another's is kept once it has answered (`companions/login/keepService.ts`).
  if (named && isOwn) chooseService(applicationData, named);
  if (named === OWN_SERVICE) noteFound(applicationData, '');
  if (!isOwn) return address;
  // Whoever has the usual port: a service that was named is used, but not one that was only met.
  const { hostname: host, port } = new URL(own());
  leaveOthersPort({ host, port: Number(port) }, ownServiceFile(applicationData, 'port'));
  return own();
}
