/**
 * The safebox's password: what the store keeps of it, where it is asked for, and its dialogs. The folders
 * are in `views/safebox`, and exist only between an accepted password and the lock, so nothing can list a
 * closed safebox.
 *
 * A request that brings the token (or searches there) and ends with 25707 locks it (`safeTokenEnd.ts`), and
 * `safebox:closed` ends its previews, dialogs and search. A move into it erases the local database of lists,
 * and as a `sealed` change it has the views forget what is out of sight. Logs name its items by their keys.
 */
export { accessActions, accessMutations, accessState, type AccessState } from './access';
export { default as PasswordPrompt } from './PasswordPrompt.vue';
export { setting } from './setting';
