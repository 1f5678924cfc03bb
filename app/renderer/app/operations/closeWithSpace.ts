import { emitter } from '@core/emitter';
import { store } from '@core/store';
import type { Space } from '@shared/spaces';

/**
 * Whatever names items of the safebox, or asks about them, closes when that locks; what is about the current
 * team, when the user is put out of it.
 */
export function closeWithSpace(
  { downloadContext: { safebox, team_uin: uin } }: Pick<Space, 'downloadContext'>,
  close: () => void,
): void {
  if (safebox) emitter.once('safebox:closed', close);
  if (uin && store.state.team.curTeamNode?.getTeamUin() === uin) emitter.once('team:lost', close);
}
