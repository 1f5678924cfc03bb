/*
 * Lists share links page by page and copies a single one to the clipboard. The listing asks the
 * service that belongs to the given collection and wraps the answer in `ShareLinkNode`s; a failed
 * request ends in an error toast. Copying works on one node alone and needs no listing.
 */
import { linkText } from '@features/share';
import { failureText } from '@shared/base/failureText';
import { textClipboard } from '@shared/base/textClipboard';
import type { ItemCollection } from '@shared/model/itemCollection';
import { ShareLinkNode } from '@shared/model/shareLinkNode';
import type { ShareService } from '@shared/requests/shareService';
import { zvToast } from '@shared/ui';
import { Listing } from '@core/listing';

const loadParams = { size: 20, order: 0 };

/** Share links, newest first. */
export function linkListing<Links extends ItemCollection<ShareLinkNode>>(
  serviceOf: (links: Links) => ShareService,
): Listing<ShareLinkNode, Links> {
  return new Listing<ShareLinkNode, Links>({
    async request(links, { start: offset }) {
      // Spreads the shared parameters into a new object, so requests never change them: a start of
      // 40 gives size 20, order 0, offset 40.
      const page = await serviceOf(links).fetchShareList({ loadParams: { ...loadParams, offset } });
      const nodes = (page.item ?? []).map((item) => new ShareLinkNode(item));
      return { nodes, finished: Boolean(page.done) || !page.total };
    },
    failed: (error) => zvToast.error(failureText(error)),
  });
}

/** Copies what is passed on: the address, with the password that it needs. */
export function copyLink(link: ShareLinkNode): void {
  const text = linkText(link.getRawUrl(), link.isSecret() ? link.getSharePwd() : '');
  if (textClipboard.copy(text)) zvToast.ok('复制成功，粘贴给您的朋友吧');
  else zvToast.error('复制失败，请重试');
}
