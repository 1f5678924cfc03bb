/** The account's notices and dialogs. Each loads when it is first shown. */
export { accountDialogs, zvAnnouncement } from './notices';
export { createIndepPassword, manageIndepPassword } from './passwordDialogs';
export { zvHelper } from './zvHelper';
