import type { SdkError } from '@bridge';
import { failureText } from '@shared/base/failureText';
import { namespace } from '@shared/base/console';
import { announce } from '@core/changes';
import { zvLimit, zvToast } from '@shared/ui';
import { callerSpace, firstOf, type Nodes, type OperatorOptions } from './operatorOptions';
import { refreshIfOutdated, saysGone } from './refreshView';

const logger = namespace('operator');

/**
 * The renames under way, by item, each answering the name that the item then has. They go out one after
 * the other, so that the last one holds.
 */
const renames = new Map<string, Promise<string>>();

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
  const key = node.getId();
  node.setName(newName);
  let lastName = oldName;
  const before = renames.get(key) ?? Promise.resolve(oldName);
  const request = before.then(async (name) => {
    lastName = name;
    await space.rename(node, name, newName);
  });
  const settled = request.then(
    () => newName,
    () => lastName,
  );
  renames.set(key, settled);
  const isLatest = () => renames.get(key) === settled;
  try {
    await request;
  } catch (error) {
    const { ret, msg } = error as SdkError;
    logger.error(`rename fail ret: ${ret} msg: ${msg}`);
    if (!isLatest()) return zvToast.error(failureText(error, '重命名失败'));
    renames.delete(key);
    node.setName(lastName);
    // A user who has moved on is not called back, nor to what is no longer there.
    if (node.isSelected() && !saysGone(error)) node.refuseName(newName);
    refreshIfOutdated(error, mod);
    return zvToast.error(failureText(error, '重命名失败'));
  }
  if (!isLatest()) return;
  renames.delete(key);
  // A listing that came meanwhile may have brought the old name.
  node.setName(newName);
  zvToast.ok('重命名成功');
  announce({ space, renamed: node });
}
