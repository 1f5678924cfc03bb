import type { SdkError } from '@bridge';
import { startLeading } from '@core/place';
import { store } from '@core/store';
import { isCurrentTeam } from '@features/team';
import { namespace } from '@shared/base/console';
import type { FileNode } from '@shared/model/fileNode';
import { teamSpace } from '@shared/spaces';
import { tellFailure } from '@shared/ui';
import { callerSpace, firstOf, type OperatorOptions } from '../operatorOptions';
import { saysGone } from '../refreshView';
import { showView } from '../showView';

interface LocationOptions extends OperatorOptions {
  /** Where the item lies; the team whose pages the user was on when missing. */
  teamUin?: number;
}

const logger = namespace('operator');

/** Opens the folder with that key, a folder, or the one that holds a file, in its team's view. */
export async function locationInTeam(
  item: string | FileNode | readonly FileNode[],
  options: LocationOptions,
): Promise<void> {
  const node = typeof item === 'string' ? undefined : firstOf(item);
  const key = node?.isDir() ? node.getId() : (node?.getPdirKey() ?? String(item));
  const mayLead = startLeading(options, node?.getName() || (options.name ?? '文件夹'));
  node?.setSelected(false);
  const space = options.teamUin ? teamSpace(options.teamUin) : callerSpace(options, node);
  const { home, path, downloadContext } = space;
  // The search forgets its words when it is left.
  const keyword = options.mod === 'search' && store.state.search?.keyword;
  try {
    const folders = (await path?.(key)) ?? [];
    if (!mayLead()) return;
    const uin = downloadContext.team_uin!;
    // At once, so that no page which is left by this asks for the other team's items.
    if (options.team?.getTeamUin() !== uin) void store.dispatch('team/switchTeamByTeamUin', uin);
    showView(home, () => {
      if (!isCurrentTeam(uin)) return;
      const wish = { path: folders, file: node?.isDir() ? options.file : node?.getId() };
      if (!keyword) store.view('teamFile').dispatch('locate', wish);
      else store.dispatchIfLoaded('teamFile/locationFromSearch', { ...wish, keyword });
    });
  } catch (error) {
    const { ret, msg } = error as SdkError;
    logger.error(`location fail ret: ${ret} msg: ${msg}`);
    tellFailure(error);
    if (saysGone(error)) store.view(options.mod).dispatch('catchUp');
  }
}
