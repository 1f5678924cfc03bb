import type { ShareDirUser } from '@protocol';

/** What is shared: a file, a folder, a note or a shared group. */
export interface SharedNode {
  getId(): string;
  getName(): string;
  getType(): string;
  isNote(): boolean;
  isDir?(): boolean;
  getPdirKey?(): string;
  isShareDir?(): boolean;
  getOwnerUin?(): number | undefined;
  getUserList?(): ShareDirUser[];
}

const INVITES = '邀请您加入共享组';

/** The words with which a link over the items is passed on. */
export function shareTexts(nodes: readonly SharedNode[]) {
  const name = nodes[0]!.getName();
  const isGroup = nodes[0]!.isShareDir?.() ?? false;
  const more = nodes.length > 1 ? `等${nodes.length}个文件` : '';
  return {
    more,
    subject: `${isGroup ? '【Zyvo共享】' : '【Zyvo分享】'}${more ? `“${name}”${more}` : name}`,
    mailText: (linkText: string) =>
      `我通过Zyvo${isGroup ? INVITES : '分享了'}“${name}”${more}，${linkText}`,

    /** The query of the pages that pass it on to friends. */
    keshShareText(url: string): string {
      const desc = `我通过Zyvo${isGroup && !more ? INVITES : '给您分享'}：${name}${more}`;
      const title = isGroup ? INVITES : 'Zyvo分享';
      return Object.entries({ url, desc, title, summary: desc, pics: '', site: title })
        .map(([key, value]) => `${key}=${encodeURIComponent(value)}`)
        .join('&');
    },
  };
}
