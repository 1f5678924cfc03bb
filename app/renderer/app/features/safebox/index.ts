/** The safebox's password: what the store keeps of it, where it is asked for, and its dialogs. */
export { accessActions, accessMutations, accessState, type AccessState } from './access';
export { default as PasswordPrompt } from './PasswordPrompt.vue';
export { setting } from './setting';
