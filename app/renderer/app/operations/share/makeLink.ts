/*
 * Turns chosen items into a share link or an edit address and shows it in the share dialog. Both
 * ways hand their key list and their work to `shareOnce`, ask the service, and end quietly after a
 * refusal, which the user has been told of by then. The link way also commits the new link to the
 * store and announces a change of the drive before the dialog comes. Both need at least one item,
 * which the callers in `index.ts` make sure of.
 */
import type { SdkError } from '@bridge';
import { announce } from '@core/changes';
import { startLeading, type Place } from '@core/place';
import { store } from '@core/store';
import { zvAppealDialog } from '@features/itemNotices';
import { openShareDialog, shareOnce, showLink, type SharedNode } from '@features/share';
import type { ZyvoShareAddV2MsgReq } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { namespace } from '@shared/base/console';
import { serviceAddress } from '@shared/base/serviceAddress';
import type { FileNode } from '@shared/model/fileNode';
import { ShareLinkNode } from '@shared/model/shareLinkNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { driveSpace } from '@shared/spaces';
import { inSameEvent, tellFailure } from '@shared/ui';
import { refreshIfOutdated } from '../refreshView';
import type { ShareOptions } from './index';

const logger = namespace('operator');

export function shareItems(fileNodes: SharedNode[], options: ShareOptions): Promise<void> {
  const { shareEdit, mod } = options;
  return shareOnce(keysOf(fileNodes, shareEdit), async () => {
    logger.log('start share');
    const request = shareServices('PERSON').share(shareRequest(fileNodes, shareEdit));
    // The catch turns a refusal into `undefined`, so the check below ends the work without a
    // second message, and the rejection doesn't reach the caller.
    const made = request.catch((error: SdkError) => {
      tellOfRefusal(fileNodes, error);
      refreshIfOutdated(error, mod);
    });
    const shareInfo = await inSameEvent(made);
    if (!shareInfo) return;
    const link = new ShareLinkNode(shareInfo);
    store.commitIfLoaded('share/unshift', link);
    announce({ space: driveSpace });
    const properties = {
      ...{ fileNodes, shareInfo, shareEdit, editUrl: shareInfo.editUrl },
      onPasswordSaved: (password: string) =>
        store.commitIfLoaded('share/protect', { shareNode: link, password }),
    };
    await showLink(options, '分享链接', (mayCome) => openShareDialog(properties, mayCome));
  });
}

export function inviteToEdit(fileNodes: SharedNode[], place: Place): Promise<void> {
  return shareOnce(keysOf(fileNodes, true), async () => {
    logger.log('start shareEdit');
    // Of several items the first one alone gets an address. The `!` holds because `shareEdit` in
    // `index.ts` drops an empty list.
    const document = fileNodes[0]!;
    const mayLead = startLeading(place, document.getName());
    const answer = await diskServices('PERSON')
      .fetchDocKey({ pdirKey: document.getPdirKey?.() ?? '', fileId: document.getId() })
      .catch((error: unknown) => {
        tellFailure(error);
        refreshIfOutdated(error, place.mod);
      });
    if (!answer) return;
    const editUrl = serviceAddress(`/${answer.doc_item?.doc_key}`);
    const properties = { fileNodes, shareInfo: {}, shareEdit: true, editUrl };
    await openShareDialog(properties, mayLead);
  });
}

function keysOf(nodes: SharedNode[], isEditable?: boolean): string[] {
  // The mode is part of the key: file `f` gives `['read', 'f']` for a plain link and `['edit',
  // 'f']` for an editable one, so the two wishes are told apart.
  return [isEditable ? 'edit' : 'read', ...nodes.map((node) => node.getId())];
}

function shareRequest(nodes: SharedNode[], isEditable?: boolean): ZyvoShareAddV2MsgReq {
  const first = nodes[0]!;
  const notes = nodes.filter((node) => node.isNote());
  const items = nodes.filter((node) => !node.isNote());
  // The first item alone decides whether this is a group, and the owner's uin then goes with that
  // folder and no other.
  const isGroup = first.isShareDir?.() ?? false;
  // The count includes the first item: a.txt with a folder and a note is named `a.txt等3个文件和笔记`. A
  // single item keeps its plain name.
  const more = `等${nodes.length}个${notes.length > 0 ? '文件和笔记' : '文件'}`;
  return {
    note_list: notes.map((note) => note.getId()),
    dir_list: items
      .filter((node) => node.isDir?.())
      .map((node) => ({
        pdir_key: node.getPdirKey?.(),
        dir_key: node.getId(),
        ...(isGroup && node === first && { owner_uin: node.getOwnerUin?.() }),
      })),
    file_list: items
      .filter((node) => !node.isDir?.())
      .map((node) => ({ pdir_key: node.getPdirKey?.(), file_id: node.getId() })),
    share_type: isGroup ? 1 : 0,
    share_name: first.getName() + (nodes.length > 1 ? more : ''),
    ...(isEditable && { is_editable: true }),
  };
}

function tellOfRefusal(nodes: SharedNode[], error: SdkError): void {
  const { ret, msg } = error;
  logger.error(`share fail ret: ${ret} msg: ${msg}`);
  // These two refusals lead to the appeal dialog, which gets the items and the error. `void` keeps
  // the caller from waiting for it.
  if (ret === resultCodes.contentBlocked || ret === resultCodes.sharingDisabled) {
    void zvAppealDialog.show({ fileNodes: nodes as FileNode[], error, operation: 'share' });
  } else {
    tellFailure(error);
  }
}
