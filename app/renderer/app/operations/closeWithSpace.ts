import { emitter } from '@core/emitter';
import { store } from '@core/store';
import type { Space } from '@shared/spaces';
import type { OpenDialog } from '@shared/ui';

/**
 * Whatever names items of the safebox, or asks about them, closes when that locks; what is about the current
 * team, when the user is put out of it, also where it has come by itself.
 */
export function closeWithSpace(
  { downloadContext: { safebox, team_uin: uin } }: Pick<Space, 'downloadContext'>,
  { answer, close }: OpenDialog<unknown>,
): void {
  const isOfTeam = uin && store.state.team.curTeamNode?.getTeamUin() === uin;
  const end = safebox ? 'safebox:closed' : isOfTeam ? 'team:lost' : undefined;
  if (!end) return;
  emitter.on(end, close);
  void answer.then(() => emitter.off(end, close));
}
