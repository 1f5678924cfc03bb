/*
 * Decides by an item's kind how it is opened. What can't be previewed gets a dialog with other
 * ways, videos go to the cloud player and online documents to the browser. The remaining kinds go
 * to the previewer over the main window, or for a team's items to a native window. The order of
 * the tests matters, as the last branch takes whatever the earlier ones left.
 */
import { serviceAddress } from '@shared/base/serviceAddress';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import type { GroupOwner } from '@shared/requests/shareService';
import type { Space } from '@shared/spaces';
import { inSameEvent } from '@shared/ui';
import { emitter } from '@core/emitter';
import { fileNoticeDialog } from '@features/itemNotices';
import { reportPreview } from '@features/preview';
import { teamWatermark } from '@features/team';
import { closeWithSpace } from '../closeWithSpace';
import { canEdit, hasProgram } from '../localEdit/canEdit';
import { openLocally } from '../localEdit/editLocally';
import { callerSpace } from '../operatorOptions';
import { playInCloud } from './cloudPlay';
import { openPreviewer, type Options } from './openPreviewer';

export async function openItem(node: FileNode, options: Options): Promise<void> {
  const space = callerSpace(options, node);
  const { owner, safebox } = space.downloadContext;
  console.log(`[operator] preview a file of type ${node.getType()} in ${options.mod}`);
  // Tested first, so that the later branches deal only with items that can be shown.
  if (!node.canPreview()) await offerOtherWays(node, options, space);
  else if (node.isVideo()) await playInCloud(node, space, options);
  // The safebox is open to this client, not to a browser.
  else if (node.isMorvaneDoc() && !safebox) openOnlineDocument(node, options, owner);
  else await openPreviewer(node, options, space);
}

export async function openTeamItem(node: FileNode, options: Options): Promise<void> {
  const space = callerSpace(options, node);
  const teamUin = space.downloadContext.team_uin;
  if (!node.canPreview()) await offerOtherWays(node, options, space);
  else if (node.isVideo()) await playInCloud(node, space, options);
  else if (node.isMorvaneDoc()) openOnlineDocument(node, options);
  else {
    const watermarkText = teamWatermark(teamUin);
    // This window works from plain records instead of the view's nodes, hence the request built
    // below.
    bridge().ui.preview({ ...windowRequest(node), teamUin, watermarkText });
  }
}

/**
 * Makes one of two shapes. A document or archive is sent as its own record with its folder's keys.
 * A picture is sent as its folder, so the keys move up one level: the picture's `pdir_key` is the
 * folder's `dir_key`.
 */
function windowRequest(node: FileNode) {
  const keys = { pdir_key: node.getPdirKey(), ppdir_key: node.getPPdirKey() };
  if (!node.isImage()) return { fileItem: { ...node.getOriData(), ...keys }, currentIndex: 0 };
  // A hit of the search hangs below no folder.
  const pictures = node.getParent()?.getKidImages?.() ?? [];
  // A picture that isn't among its folder's gives -1, which becomes 0; `currentId` still names the
  // right one.
  return {
    fileItem: { dir_key: keys.pdir_key, pdir_key: keys.ppdir_key },
    currentIndex: Math.max(pictures.indexOf(node), 0),
    currentId: node.getId(),
  };
}

/** Whoever edits a download has a copy of their own: that a program here can edit the file itself comes first. */
async function offerOtherWays(fileNode: FileNode, options: Options, space: Space): Promise<void> {
  // The search for a program is made only for files that may be edited at all. Its result decides
  // both the advice in the text and whether there is a button for editing.
  const isEditable = canEdit(fileNode) && (await inSameEvent(hasProgram(fileNode)));
  return fileNoticeDialog.show({
    shown: (dialog) => closeWithSpace(space, dialog),
    fileNode,
    desc: `此文件类型无法预览，${isEditable ? '可以直接编辑，保存后同步到云端' : '推荐下载后打开'}`,
    btnText: '下载',
    // Goes through the emitter like a download chosen in a view, with the caller's options
    // unchanged.
    submit: () => emitter.emit('operator:action', 'download', [fileNode], options),
    ...(isEditable && { firstText: '编辑', first: () => openLocally(fileNode, options) }),
  });
}

function openOnlineDocument(node: FileNode, options: Options, owner?: GroupOwner): void {
  // The two fields of a shared folder are left out altogether when there is no owner.
  const query = new URLSearchParams({
    type: 'morvaneDoc',
    mod: options.mod,
    fileId: node.getId(),
    pdirKey: node.getPdirKey(),
    ...(owner && {
      sharedirOwner: String(owner.share_root_dir_uin),
      sharedirRootKey: String(owner.share_root_dir_key),
    }),
  });
  reportPreview(node, options);
  window.open(serviceAddress(`/trans?${query}`));
}
