/** Fields for dialogs: a form that checks them, and what they are made of. */
export { default as zvEditSpan } from './ZvEditSpan.vue';
export { default as zvForm } from './ZvForm.vue';
export { default as zvFormItem } from './ZvFormItem.vue';
export { default as zvInput } from './ZvInput.vue';
