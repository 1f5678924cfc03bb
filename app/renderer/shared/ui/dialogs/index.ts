export { mountAtPageEnd } from './mountAtPageEnd';
export { default as ZvDialog } from './ZvDialog.vue';
export { default as ZvToastBox } from './ZvToastBox.vue';
export { showNativeNotice, type NoticeButton } from './nativeNotice';
export { zvConfirm, type ConfirmOptions } from './zvConfirm';
export { zvInputBox, type InputBoxOptions } from './zvInputBox';
export { zvLimit } from './zvLimit';
export { zvModalMask } from './zvModalMask';
export { zvToast, type ToastOptions } from './zvToast';
