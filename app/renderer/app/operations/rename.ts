import type { SdkError } from '@bridge';
import { failureText } from '@shared/base/failureText';
import { namespace } from '@shared/base/console';
import { announce } from '@core/changes';
import { fileType } from '@shared/model/fileType';
import { nameMistake } from '@shared/model/nameMistake';
import { choose } from '@shared/requests/choose';
import { tellFailure, zvLimit, zvToast } from '@shared/ui';
import { callerSpace, firstOf, type Nodes, type OperatorOptions } from './operatorOptions';
import { refreshIfOutdated, saysGone } from './refreshView';

const logger = namespace('operator');
const endingOf = fileType.getExtByName;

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
  const mistake = nameMistake(newName, oldName);
  node.setRenaming(false);
  node.setTempname('');
  if (newName === oldName) return;
  if (mistake) {
    if (newName) node.refuseName(newName);
    return zvToast.error(zvLimit(mistake));
  }

  const { mod } = options;
  const space = callerSpace(options, node);
  const request = choose({
    of: node.getId(),
    from: oldName,
    to: newName,
    show: (name) => node.setName(name),
    async send(name, before) {
      await space.rename(node, before, name);
      const isOtherKind = !node.isDir() && endingOf(name) !== endingOf(before);
      // A call whose name is replaced meanwhile gets no further.
      if (isOtherKind) announce({ space, isOtherKind });
    },
  });
  try {
    await request;
  } catch (error) {
    const text = failureText(error, '重命名失败');
    if (!text) return;
    logger.error(`rename fail ret: ${(error as SdkError).ret} msg: ${text}`);
    // A user who has moved on is not called back, nor to what is no longer there.
    if (node.isSelected() && !saysGone(error)) node.refuseName(newName);
    refreshIfOutdated(error, mod);
    return tellFailure(error, text);
  }
  zvToast.ok('重命名成功');
  announce({ space, renamed: node });
}
