import { linkText } from '@features/share';
import { textClipboard } from '@shared/base/textClipboard';
import type { ShareLinkNode } from '@shared/model/shareLinkNode';
import { lineEnd } from '@shared/requests/choose';
import { zvToast } from '@shared/ui';

/** Copies what is passed on: the address, with the password that it needs, be it still on its way. */
export async function copyLink(link: ShareLinkNode): Promise<void> {
  await lineEnd(link.getShareKey());
  const text = linkText(link.getRawUrl(), link.isSecret() ? link.getSharePwd() : '');
  if (textClipboard.copy(text)) zvToast.ok('复制成功，粘贴给您的朋友吧');
  else zvToast.error('复制失败，请重试');
}
