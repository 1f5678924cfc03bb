/** What every window is built from: dialogs, menus, icons and the behaviours of fields. */
export * from './dialogs';
export * from './menus';
export * from './progress';
export { vFocus } from './directives/focus';
export { vPlaceholder } from './directives/placeholder';
export { say } from './say';
export {
  leading,
  leadOf,
  leadOfFullSpace,
  linkOn,
  provideLeads,
  tellFailure,
  tellOfFailure,
  type Lead,
  type Leads,
} from './tellFailure';
export { default as ZvIcon } from './icons/ZvIcon.vue';
export { default as ZvIconButton } from './icons/ZvIconButton.vue';
export { default as ZvName } from './ZvName.vue';
export { default as ZvSendRow } from './ZvSendRow.vue';
export { default as ZvTabs } from './ZvTabs.vue';
