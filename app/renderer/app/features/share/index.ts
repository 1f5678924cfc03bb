/** Passing a link on, and opening one. The dialogs load on first use. */
export { openShared, renewPassword, type ShareInfo } from './openShared';
export { chooseSaveFolder } from './chooseSaveFolder';
export { openShareDialog } from './openShareDialog';
export { isSharePassword, linkText, randomPassword } from './sharePassword';
export type { SharedNode } from './shareTexts';
export { ShareAuthLevel } from './team/shareAuthLevel';
export { shareOnce, showLink } from './shareTurns';
export { teamShareDialog } from './team/teamShareDialog';
