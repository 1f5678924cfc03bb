import type { SdkError } from '@bridge';
import { failureText } from '@shared/base/failureText';
import { namespace } from '@shared/base/console';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { zvLimit, zvToast } from '@shared/ui';
import { callerSpace, firstOf, type Nodes, type OperatorOptions } from './operatorOptions';
import { refreshFolderOf, refreshIfGone } from './refreshView';

const logger = namespace('operator');

/** Lets the user type another name where the item is shown. */
export function rename(nodes: Nodes, { isCurrent }: OperatorOptions): void {
  if (isCurrent()) firstOf(nodes)?.setRenaming(true);
}

/** Gives the item the name that was typed. It shows at once, and goes back into its field when refused. */
export async function submitRename(nodes: Nodes, options: OperatorOptions): Promise<void> {
  const node = firstOf(nodes);
  if (!node) return;
  const oldName = node.getName();
  const newName = node.getTempname();
  const mistake = node.checkTempname();
  node.setRenaming(false);
  node.setTempname('');
  if (mistake) {
    if (newName) node.refuseName(newName);
    return zvToast.error(zvLimit(mistake));
  }
  if (newName === oldName) return;

  const { mod } = options;
  const space = callerSpace(options, node);
  node.setName(newName);
  try {
    await space.rename(node, oldName, newName);
  } catch (error) {
    const { ret, msg } = error as SdkError;
    logger.error(`rename fail ret: ${ret} msg: ${msg}`);
    node.setName(oldName);
    // A user who has moved on is not called back.
    if (node.isSelected()) node.refuseName(newName);
    refreshIfGone(error, mod);
    return zvToast.error(failureText(error, '重命名失败'));
  }
  // A listing that came meanwhile may have brought the old name.
  node.setName(newName);
  zvToast.ok('重命名成功');
  emitter.emit('files:changed', mod);
  // The path above the open folder may name it.
  store.view(space.home.alias).rootFolder()?.getKid(node.getId(), true)?.setName(newName);
  refreshFolderOf(node, mod, space);
  if (space.showsInRecent) store.commit('control/setRecentNeedUpdate', true);
}
