import { closeOn } from '@core/closeOn';
import { store } from '@core/store';
import type { Space } from '@shared/spaces';
import type { OpenDialog } from '@shared/ui';

/**
 * Whatever names items of the safebox, or asks about them, closes when that locks; what is about the current
 * team, when the user is put out of it, also where it has come by itself.
 */
export function closeWithSpace(
  { downloadContext: { safebox, team_uin: uin } }: Pick<Space, 'downloadContext'>,
  dialog: OpenDialog<unknown>,
): void {
  const isOfTeam = uin && store.state.team.curTeamNode?.getTeamUin() === uin;
  if (safebox) closeOn('safebox:closed', dialog);
  else if (isOfTeam) closeOn('team:lost', dialog);
}
