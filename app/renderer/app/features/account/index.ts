/**
 * The account's notices and dialogs. Each loads when it is first shown. Framed pages of the service are
 * heard through `useServiceMessages`, those in a window of their own through `modalPages.ts`.
 */
export { accountDialogs, zvAnnouncement } from './notices';
export { createIndepPassword, manageIndepPassword } from './passwordDialogs';
export { zvHelper } from './zvHelper';
