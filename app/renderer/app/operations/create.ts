/*
 * Turns a named placeholder into a real folder or office document. Folders go through createDir of
 * the caller's space, documents through a web request, and both paths build a new node from the
 * answer. That node takes the placeholder's place in the parent folder, and the change is then
 * announced. A mistaken name or a failed request leaves the placeholder where it is and has it
 * refuse the name, so the user can type another.
 */
import { failureText } from '@shared/base/failureText';
import { namespace } from '@shared/base/console';
import { FileNode } from '@shared/model/fileNode';
import { request } from '@shared/requests/request';
import { driveSpace } from '@shared/spaces';
import { announce } from '@core/changes';
import { tellFailure, zvLimit, zvToast } from '@shared/ui';
import { callerSpace, firstOf, type Nodes, type OperatorOptions } from './operatorOptions';
import { refreshIfOutdated } from './refreshView';

const logger = namespace('operator');

/** Makes the folder or the office document whose placeholder the user has just named. */
export async function create(nodes: Nodes, options: OperatorOptions): Promise<void> {
  const placeholder = firstOf(nodes);
  if (!placeholder) return;
  const mistake = placeholder.checkTempname();
  if (mistake) {
    zvToast.error(zvLimit(mistake));
    return askForOtherName(placeholder);
  }
  if (placeholder.isDir()) await createFolder(placeholder, options);
  else await createOfficeDocument(placeholder);
}

async function createFolder(placeholder: FileNode, options: OperatorOptions): Promise<void> {
  const space = callerSpace(options, placeholder);
  const place = { dirKey: placeholder.getPdirKey(), pdirKey: placeholder.getPPdirKey() };
  // Read before the request, so the result goes to the folder that held the placeholder when the
  // creation began. A placeholder without a parent skips both folder updates, but the change is
  // still announced.
  const folder = placeholder.getParent();
  let created: FileNode;
  try {
    created = new FileNode(await space.createDir(place, placeholder.getTempname()));
  } catch (error) {
    logger.error(`createdir fail msg: ${failureText(error)}`);
    tellFailure(error);
    askForOtherName(placeholder);
    return refreshIfOutdated(error, options.mod);
  }
  folder?.replaceNode(placeholder, created);
  folder?.insertNode(created);
  announce({ space, renamed: created });
  zvToast.ok('新建文件夹成功');
}

/**
 * Maps the placeholder's type to the number sent to the service; a type outside these three keys
 * would be sent as undefined.
 */
const documentTypes: Record<string, number> = { doc: 1, xls: 2, ppt: 3 };

async function createOfficeDocument(placeholder: FileNode): Promise<void> {
  // An empty typed name falls back to the name the placeholder already carries.
  const name = placeholder.getTempname() || placeholder.getName();
  const folder = placeholder.getParent();
  try {
    // The pattern cuts just the last extension, since the type travels as a number: "plan.v2.doc"
    // is sent as "plan.v2" with type 1.
    const data = {
      type: documentTypes[placeholder.getType()],
      ppdir_key: placeholder.getPPdirKey(),
      pdir_key: placeholder.getPdirKey(),
      filename: name.replace(/\.[^.]*$/, ''),
    };
    const answer = await request.webapp({ name: 'ZyvoDocNewEx', data });
    const { doc_item: item = {} } = answer;
    const { file_id, doc_key, owner_name, owner_uin, pdir_key, ppdir_key } = item;
    const created = new FileNode({
      ...{ file_id, doc_key, owner_name, owner_uin, pdir_key, ppdir_key },
      filename: item.name,
      file_mtime: item.etime,
      file_size: item.size,
    });
    folder?.replaceNode(placeholder, created);
    folder?.insertNode(created);
    announce({ space: driveSpace, renamed: created });
    zvToast.ok('新建文档成功');
  } catch (error) {
    logger.error(`createfile fail msg: ${failureText(error)}`);
    tellFailure(error);
    askForOtherName(placeholder);
  }
}

function askForOtherName(placeholder: FileNode): void {
  placeholder.refuseName(placeholder.getTempname());
}
