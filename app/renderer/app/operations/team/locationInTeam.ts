import type { SdkError } from '@bridge';
import { store } from '@core/store';
import { namespace } from '@shared/base/console';
import { failureText } from '@shared/base/failureText';
import type { FileNode } from '@shared/model/fileNode';
import { spaceOf, teamSpace } from '@shared/spaces';
import { zvToast } from '@shared/ui';
import { firstOf, type OperatorOptions } from '../operatorOptions';
import { showView } from '../showView';

interface LocationOptions extends OperatorOptions {
  /** Where the item lies; the team that the calling view shows when missing. */
  teamUin?: number;
}

const logger = namespace('operator');

/** Opens the folder with that key, a folder, or the one that holds a file, in its team's view. */
export async function locationInTeam(
  item: string | FileNode | readonly FileNode[],
  { mod = 'teamFile', teamUin }: LocationOptions = {},
): Promise<void> {
  const node = typeof item === 'string' ? undefined : firstOf(item);
  const key = node?.isDir() ? node.getId() : (node?.getPdirKey() ?? String(item));
  node?.setSelected(false);
  const isFromSearch = store.state.control.searching;
  const { home, path } = teamUin ? teamSpace(teamUin) : spaceOf(mod, node);
  try {
    const folders = (await path?.(key)) ?? [];
    if (teamUin) await showTeam(teamUin);
    const action = isFromSearch ? 'locationFromSearch' : 'location';
    showView(home, () => store.dispatchIfLoaded(`teamFile/${action}`, folders));
  } catch (error) {
    const { ret, msg } = error as SdkError;
    logger.error(`location fail ret: ${ret} msg: ${msg}`);
    zvToast.error(failureText(error));
  }
}

async function showTeam(teamUin: number): Promise<void> {
  const { control, team } = store.state;
  const isShown = control.diskMode === 'team' && team.curTeamNode?.getTeamUin() === teamUin;
  if (!isShown) await store.dispatch('team/switchTeamByTeamUin', teamUin);
}
