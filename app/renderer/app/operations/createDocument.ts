/*
 * Sends the user to the service's creation page, with the document type and the keys of the target
 * folder in the query. Nothing here hears back from that page, so the target is announced as
 * changed after a fixed delay.
 */
import { resultCodes } from '@protocol/resultCodes';
import { serviceAddress } from '@shared/base/serviceAddress';
import { announce } from '@core/changes';
import { spaceAt, type Place } from '@core/place';
import { store } from '@core/store';
import { driveSpace } from '@shared/spaces';
import { tellFailure } from '@shared/ui';

const TIME_TO_CREATE = 4000;

/** Opens the service's page that makes an online document in the open folder of the drive or a team. */
export function createDocument(type: 'mdoc' | 'mxls' | 'doc' | 'xls', place: Place): void {
  const { userInfo } = store.state;
  const { mod, team } = place;
  // The space check concerns the user's own storage, so a place within a team skips it.
  if (!team && store.getters['userInfo/spaceNotEnough']) {
    return tellFailure({ ret: resultCodes.noSpaceLeft, msg: '存储空间已满' });
  }
  // In views other than these two, the document goes to the user's main folder.
  const folder = ['disk', 'teamFile'].includes(mod) ? place.folder : undefined;
  const pdirKey = folder ? folder.getId() : (userInfo.main_dir_key ?? '');
  const query = new URLSearchParams({
    type,
    ppdirKey: folder ? folder.getPdirKey() : (userInfo.root_dir_key ?? ''),
    pdirKey,
    ...(team && { teamId: String(team.getTeamUin()) }),
  });
  store.commit('control/goLink', serviceAddress(`/create?${query}`));

  const space = folder ? spaceAt(place, folder) : driveSpace;
  setTimeout(() => announce({ space, into: pdirKey }), TIME_TO_CREATE);
}
