import { defineAsyncComponent, shallowReactive, type Component } from 'vue';
import { zvAnnouncement } from '@features/account';
import ZvAccount from './account/ZvAccount.vue';
import ZvSpaceInfo from './account/ZvSpaceInfo.vue';

/**
 * The places of the frame that other areas fill. The frame shows a place as soon as its component
 * is registered, so it needs to know none of them.
 */
export interface FrameParts {
  /** The login panel; property `hasCloseBtn`, event `close`. */
  login?: Component;
  /** The account menus at the end of the toolbar row. */
  account?: Component;
  teamAccount?: Component;
  /** The space information at the foot of the side column. */
  spaceInfo?: Component;
  teamSpaceInfo?: Component;
  /** The new-note button of the toolbar row. */
  noteButton?: Component;
  /** Asks a user without free space to accept the terms. */
  announce?: (announcement: Announcement) => void;
}

export interface Announcement {
  title: string;
  content: string;
  hideCancelBtn: boolean;
  isVip: boolean;
  spaceNotEnougth: boolean;
  ok: () => void;
}

export const frameParts: FrameParts = shallowReactive({
  login: defineAsyncComponent(() => import('@features/account/LoginPanel.vue')),
  account: ZvAccount,
  teamAccount: defineAsyncComponent(() => import('./account/ZvTeamAccount.vue')),
  spaceInfo: ZvSpaceInfo,
  teamSpaceInfo: defineAsyncComponent(() => import('./account/ZvTeamSpaceInfo.vue')),
  noteButton: defineAsyncComponent(() => import('./buttons/ZvNoteBtn.vue')),
  announce: zvAnnouncement.info,
});

export function registerFrameParts(parts: FrameParts): void {
  Object.assign(frameParts, parts);
}
