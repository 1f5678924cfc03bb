import type { Store } from '../store';

/** What `notice_type` of the commands means. */
export const NoticeType = { folder: 1, role: 2, wish: 3, joined: 4 } as const;

export interface NewNotice {
  /** The team's space. */
  space: number;
  type: (typeof NoticeType)[keyof typeof NoticeType];
  text: string;
  /** Whose deed it tells; of a wish to join, who wishes it. */
  by: number;
  /** Members who get it. A wish goes to the managers and waits for one of them. */
  to: number[];
  /** Who gave the invitation that led to a wish. */
  inviter?: number;
}

export function sendNotice(_store: Store, _notice: NewNotice): void {}
