/*
 * Finds out whose sight of a team's folders a move would change, and lets the user decide. Moves
 * outside a team, or of files alone, pass without a request. Otherwise the service's lists for
 * gaining and losing are turned into phrases, and the dialog's buttons settle the promise that the
 * caller awaits. A failure is told and answered with false, so the caller moves nothing.
 */
import type { TeamDirBasicInfo } from '@protocol';
import { shownName } from '@shared/base/shownName';
import type { FileNode } from '@shared/model/fileNode';
import { namespace as teamServices } from '@shared/requests/teamServices';
import type { Space } from '@shared/spaces';
import { tellFailure, zvConfirm } from '@shared/ui';
import { refreshIfOutdated } from '../refreshView';

const NAMED = 3;

interface Passage {
  nodes: readonly FileNode[];
  target: FileNode;
  /** "移动" or "还原". */
  verb: string;
  /** A slip of the hand does that, too. */
  isDropped?: boolean;
  /** The view that shows the items. */
  mod?: string;
}

/**
 * Asks before folders of a team go where others see them, or fewer do, and before one of its top
 * folders is dropped into another. Answers whether to go on.
 */
export async function agreesToSight(space: Space, passage: Passage): Promise<boolean> {
  const { nodes, target, verb, isDropped, mod } = passage;
  const teamUin = space.downloadContext.team_uin;
  const folders = nodes.filter((node) => node.isDir());
  if (!teamUin || folders.length === 0) return true;
  const above = target.getParent();
  // True when the dropped folder and the target are siblings right below the root. Looking at the
  // first folder is enough only as long as the dropped ones share a parent.
  const leavesTop = isDropped && above?.isRoot() && folders[0]!.getParent() === above;
  try {
    const changes = await teamServices.ofTeam(teamUin).fetchSightChange({
      dirKeys: folders.map((folder) => folder.getId()),
      targetKey: target.getId(),
    });
    const gaining = effectOn(changes, 'gaining_sight_list', '将能看到');
    const losing = effectOn(changes, 'losing_sight_list', '将无法看到');
    // A drop between top folders is asked about even when nobody's sight changes; the description
    // is empty then.
    if (!gaining && !losing && !leavesTop) return true;
    const what = folders.length === 1 ? `“${shownName(folders[0]!.getName())}”` : '这些文件夹';
    return await new Promise((resolve) =>
      zvConfirm.info({
        title: `${verb}文件夹`,
        msg: `确定要将${what}${verb}到“${shownName(target.getName())}”？`,
        desc: [gaining, losing].filter(Boolean).join('，'),
        ok: () => resolve(true),
        cancel: () => resolve(false),
      }),
    );
  } catch (error) {
    tellFailure(error);
    refreshIfOutdated(error, mod);
    return false;
  }
}

/**
 * Sums up one list over all folders, or gives an empty string when it concerns nobody. With 林 for
 * one folder and 林、王 for another, two people are named, but the first list holds only one of them,
 * so the phrase ends with 其中一些.
 */
function effectOn(
  changes: TeamDirBasicInfo[],
  list: 'gaining_sight_list' | 'losing_sight_list',
  effect: string,
): string {
  const people = changes.map((each) => each[list] ?? []);
  // Keyed by `uin`, so somebody listed for several folders counts once, and two people of the same
  // nickname count as two.
  const names = new Map(people.flat().map(({ uin, nickname }) => [uin, nickname ?? '']));
  if (names.size === 0) return '';
  const first = [...names.values()].slice(0, NAMED).map(shownName).join('、');
  // Each list must be as long as the union: only then does every person named appear for every
  // folder.
  const isOfAll = people.every(({ length }) => length === names.size);
  const who = names.size > NAMED ? `${first}等${names.size}人` : first;
  return `${who}${effect}${isOfAll ? '' : '其中一些'}`;
}
