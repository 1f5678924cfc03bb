import type { SdkError } from '@bridge';
import { failureText } from '@shared/base/failureText';
import { namespace } from '@shared/base/console';
import type { FileNode } from '@shared/model/fileNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { store } from '@core/store';
import { zvLimit, zvToast } from '@shared/ui';
import { firstOf, type Nodes, type OperatorOptions } from './operatorOptions';

const logger = namespace('operator');

/** Lets the user type another name where the item is shown. */
export function rename(nodes: Nodes, _options?: OperatorOptions): void {
  firstOf(nodes)?.setRenaming(true);
}

/** Gives the item the name that was typed. It shows at once, and goes again when it is refused. */
export async function submitRename(nodes: Nodes, { mod }: OperatorOptions = {}): Promise<void> {
  const node = firstOf(nodes);
  if (!node) return;
  const oldName = node.getName();
  const newName = node.getTempname();
  const mistake = node.checkTempname();
  node.setRenaming(false);
  node.setTempname('');
  if (mistake) return zvToast.error(zvLimit(mistake));
  if (newName === oldName) return;

  node.setName(newName);
  try {
    await sendRename(node, oldName, newName, mod);
  } catch (error) {
    const { ret, msg } = error as SdkError;
    logger.error(`rename fail ret: ${ret} msg: ${msg}`);
    node.setName(oldName);
    return zvToast.error(failureText(error, '重命名失败'));
  }
  zvToast.ok('重命名成功');
  if (mod !== 'safebox') store.commit('control/setRecentNeedUpdate', true);
}

function sendRename(
  node: FileNode,
  srcName: string,
  dstName: string,
  mod?: string,
): Promise<unknown> {
  const [ppdirKey, pdirKey, key] = [node.getPPdirKey(), node.getPdirKey(), node.getId()];
  const drive = diskServices('PERSON');
  const folder = { ppdirKey, pdirKey, dirKey: key, srcDirName: srcName, dstDirName: dstName };
  const file = { ppdirKey, pdirKey, fileId: key, srcFileName: srcName, dstFileName: dstName };
  if (mod === 'safebox') {
    const safeToken = store.state.safebox?.safeToken ?? '';
    return node.isDir()
      ? drive.renameSafeBoxDir({ ...folder, safeToken })
      : drive.renameSafeBoxFile({ ...file, safeToken });
  }
  if (mod === 'sharedir') {
    return shareServices('PERSON').renameShareDirFile({
      ppdirKey,
      pdirKey,
      modifyType: node.isDir() ? 1 : 0,
      srcFileName: srcName,
      dstFileName: dstName,
      owner: store.state.sharedir!.curShareDirNode.getOwner(),
      dirKey: key,
      fileId: key,
    });
  }
  return node.isDir() ? drive.renameDir(folder) : drive.renameFile(file);
}
