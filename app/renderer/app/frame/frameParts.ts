import { defineAsyncComponent } from 'vue';
import ZvAccount from './account/ZvAccount.vue';
import ZvSpaceInfo from './account/ZvSpaceInfo.vue';

/** What stands in the frame's places; all that a start can do without comes later. */
export const frameParts = {
  /** The login panel; property `hasCloseBtn`, event `close`. */
  login: defineAsyncComponent(() => import('@features/account/LoginPanel.vue')),
  /** The account menus at the end of the toolbar row. */
  account: ZvAccount,
  teamAccount: defineAsyncComponent(() => import('./account/ZvTeamAccount.vue')),
  /** The space information at the foot of the side column. */
  spaceInfo: ZvSpaceInfo,
  teamSpaceInfo: defineAsyncComponent(() => import('./account/ZvTeamSpaceInfo.vue')),
  /** The new-note button of the toolbar row. */
  noteButton: defineAsyncComponent(() => import('./buttons/ZvNoteBtn.vue')),
};
