/*
 * Moves and copies items into another folder, which the user picks first or the caller already
 * has. Moves begin by asking whether a change of sight in a team is accepted; copies don't ask.
 * Both then hand `runBatch` a check of the target, the request of the source's space and the
 * folders whose lists change. The caller's `done` hears of the outcome unless the batch was
 * refused.
 */
import { store } from '@core/store';
import { namespace } from '@shared/base/console';
import type { FileNode } from '@shared/model/fileNode';
import { driveSpace, placeOf, type Space } from '@shared/spaces';
import { callerSpace, listOf, type Nodes, type OperatorOptions } from '../operatorOptions';
import { refreshIfOutdated, refreshView } from '../refreshView';
import { runBatch, type BatchTexts } from '../runBatch';
import { whereverTheyLie } from '../whereverTheyLie';
import { agreesToSight } from './agreeToSight';
import { chooseTargetFolder } from './chooseTargetFolder';

export { agreesToSight } from './agreeToSight';
export { chooseTargetFolder } from './chooseTargetFolder';

const logger = namespace('operator');

/** Moves items into a folder that the user picks. */
export async function move(items: Nodes, options: OperatorOptions): Promise<void> {
  const fileNodes = listOf(items);
  if (fileNodes.length === 0) return;
  const from = callerSpace(options, fileNodes[0]);
  // Both spaces are passed on: the dialog shows the tree of the destination but closes with the
  // space that the items come from.
  const target = await chooseTargetFolder({ fileNodes, space: targetSpace(from, options), from });
  if (target) await moveTo(fileNodes, target, options);
}

/**
 * The `method` set here makes `targetSpace` answer with the drive, while the source is still taken
 * from the caller's options.
 */
export function moveOutSafebox(items: Nodes, options: OperatorOptions): Promise<void> {
  return move(items, { ...options, method: 'moveOutSafebox' });
}

export async function moveTo(
  items: Nodes,
  target: FileNode,
  options: OperatorOptions,
): Promise<void> {
  const nodes = listOf(items);
  const from = callerSpace(options, nodes[0]);
  const to = targetSpace(from, options);
  // The function is taken off its space before it is called, so it has to be bound to keep its
  // `this`. A space that doesn't offer it ends the move without a word.
  const send = (to === from ? from.move : from.moveOut)?.bind(from);
  if (!send) return;
  const { isDropped, mod } = options;
  // Asked before the batch starts, so a no leaves the items untouched and `done` uncalled.
  if (!(await agreesToSight(from, { nodes, target, verb: '移动', isDropped, mod }))) return;
  const { error, isRefused } = await runBatch({
    name: 'move',
    texts: textsOf('移动'),
    nodes,
    mod,
    check: () => checkTarget(nodes, target, to, '移动', mod),
    // Within one space a single entry holds both what left and where it went. Between two spaces
    // the source only loses items and the destination only gains them, so each gets an entry of
    // its own.
    changes: (gone) => {
      const into = target.getId();
      return to === from
        ? [{ space: from, gone, into }]
        : [
            { space: from, gone },
            { space: to, into },
          ];
    },
    request: whereverTheyLie(mod, from, (step) => send(step, placeOf(target))),
  });
  if (!isRefused) options.done?.(error);
}

export async function copyTo(
  items: Nodes,
  target: FileNode,
  options: OperatorOptions,
): Promise<void> {
  const nodes = listOf(items);
  const space = callerSpace(options, nodes[0]);
  const send = space.copy?.bind(space);
  if (!send) return;
  const { error, isRefused } = await runBatch({
    name: 'copy',
    texts: textsOf('复制'),
    isCopy: true,
    nodes,
    mod: options.mod,
    check: () => checkTarget(nodes, target, space, '复制', options.mod),
    // The originals stay where they are, so nothing is reported as gone.
    changes: () => [{ space, into: target.getId() }],
    request: (step) => send(step, placeOf(target)),
  });
  if (isRefused) return;
  // Copies take up room, so the figures are loaded anew. Nobody waits for them, and `done` is
  // called right away.
  void store.dispatch('userInfo/loadSpaceFlowInfo');
  options.done?.(error);
}

function targetSpace(own: Space, { method }: OperatorOptions): Space {
  return method === 'moveOutSafebox' ? driveSpace : own;
}

function textsOf(verb: string): BatchTexts {
  return {
    running: `正在${verb}`,
    success: `${verb}成功`,
    allFailed: `文件${verb}失败:`,
    someFailed: `部分文件${verb}失败:`,
  };
}

/** Why the items can't go there: no folder goes into itself. */
async function checkTarget(
  nodes: FileNode[],
  target: FileNode,
  space: Space,
  verb: string,
  mod?: string,
) {
  try {
    // A space that knows no paths gives an empty list, and the check then objects to nothing.
    const path = (await space.path?.(target.getId())) ?? [];
    // Holds the ids on the way to the target. Moving `A` into a folder whose path is `a`, `b` is
    // refused: ids are compared without regard to case. Files are left out, as nothing lies inside
    // them.
    const above = new Set(path.map(({ dir_key }) => dir_key?.toLowerCase()));
    const isInside = nodes.some((node) => node.isDir() && above.has(node.getId().toLowerCase()));
    if (!isInside) return undefined;
    // Somebody may have moved it there: the list still shows both side by side.
    refreshView(mod);
    return '目标文件夹是源文件夹的子文件夹';
  } catch (error) {
    logger.error('no path to the target', error);
    refreshIfOutdated(error, mod);
    // Without a path nobody can rule out that a folder would go into itself, so the failure
    // becomes an objection, too.
    return `${verb}失败，请稍后重试`;
  }
}
