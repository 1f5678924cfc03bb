import { FileNode } from '@shared/model/fileNode';
import type { ShareLinkNode } from '@shared/model/shareLinkNode';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { inSameEvent, oneAtATime, openDialog, tellFailure } from '@shared/ui';

/** What lies behind a link. Its nodes belong to no view. */
export interface ShareInfo {
  shareNickName: string;
  shareImageUrl: string;
  pwd: string;
  fileList: FileNode[];
  shareKey: string;
  isOwner: boolean;
}

/** Asks for the password where the link wants one; rejects with no value when the user gives up. */
export async function openShared(shareKey: string, sharePwd?: string): Promise<ShareInfo> {
  const { shareInfo, needsPassword } = await view(shareKey, sharePwd);
  return needsPassword ? verifyPassword(shareInfo) : shareInfo;
}

/** For after a change of it has failed, which may have been carried out all the same. Only the link's maker is told. */
export async function renewPassword(link: ShareLinkNode): Promise<void> {
  const { shareInfo, needsPassword } = await view(link.getShareKey());
  if (!needsPassword) link.setSharePwd(shareInfo.pwd);
}

async function verifyPassword(shareInfo: ShareInfo): Promise<ShareInfo> {
  const { default: dialog } = await inSameEvent(import('./ZvSaveSharedPassword.vue'));
  let isSettled = false;
  const opened = await openDialog(dialog, (finish: (opened?: ShareInfo) => void) => ({
    shareInfo,
    onClose: finish,
    // Each wrong one counts against the few that the service allows.
    onSubmit: oneAtATime(({ password }: { password: string }) =>
      CommitPassword(shareInfo.shareKey, password).then(
        (accepted) => isSettled || finish(accepted),
        (error) => isSettled || tellFailure(error),
      ),
    ),
  })).answer;
  isSettled = true;
  return opened ?? Promise.reject();
}

async function CommitPassword(shareKey: string, sharePwd: string): Promise<ShareInfo> {
  if (!sharePwd) throw { ret: -1, msg: '密码不能为空' };
  return (await view(shareKey, sharePwd)).shareInfo;
}

async function view(shareKey: string, sharePwd?: string) {
  const answer = await shareServices('PERSON').openShare({ shareKey, sharePwd });
  const shareInfo: ShareInfo = {
    shareNickName: answer.share_nick_name ?? '',
    shareImageUrl: answer.share_head_image_url ?? '',
    pwd: answer.pwd ?? '',
    fileList: (answer.file_list ?? []).map((entry) => new FileNode(entry)),
    shareKey: answer.share_key || shareKey,
    isOwner: Boolean(answer.is_share_owner),
  };
  return { shareInfo, needsPassword: Boolean(answer.need_pwd) };
}
