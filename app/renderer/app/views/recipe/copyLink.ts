import { linkText, renewPassword } from '@features/share';
import { textClipboard } from '@shared/base/textClipboard';
import type { ShareLinkNode } from '@shared/model/shareLinkNode';
import { inLine, isInLine } from '@shared/requests/choose';
import { tellFailure, zvToast } from '@shared/ui';

/** Copies what is passed on: the address, with the password that it needs, be it still on its way. */
export async function copyLink(link: ShareLinkNode): Promise<void> {
  const isCopied = await textClipboard.copyOnceKnown(settledText(link));
  if (isCopied) zvToast.ok('复制成功，粘贴给您的朋友吧');
  else if (isCopied === false) zvToast.error('复制失败，请重试');
}

async function settledText(link: ShareLinkNode): Promise<string | undefined> {
  const key = link.getShareKey();
  // What comes of it may reach another node of the link: the list may be loaded anew meanwhile.
  const isChanging = isInLine(key);
  try {
    await inLine(key, async (isHeld) => {
      if (isChanging || !isHeld) await renewPassword(link);
    });
  } catch (failure) {
    return void tellFailure(failure);
  }
  return linkText(link.getRawUrl(), link.isSecret() ? link.getSharePwd() : '');
}
