/**
 * A dialog is `await openDialog(Component, (finish) => ({ title, onOk: finish })).answer`.
 *
 * - What a click or key opens shows at once, also after a request, or another wait that went through
 *   `inSameEvent`. All else comes by itself, one at a time, when no question or menu is open and nobody
 *   writes; a press counts only once it could be seen (`comeByItself.ts`).
 * - What it asks about may be gone by then: whoever hears of that calls `close`, or `closeOpened` when the whole
 *   page goes. So a dialog that leads to the next one after a wait closes first.
 * - A `ZvDialog` that `destroys` something, or comes by itself, leaves its main button without the keyboard.
 */
export { isUserFree } from './comeByItself';
export { followUser, inSameEvent, mayTakeKeyboard, TEXTS } from '../../gestures';
export { isHandedIn } from './isHandedIn';
export { dialogsPlugin, mountAtPageEnd } from './mountAtPageEnd';
export { closeOpened, countDialogs, openDialog, type OpenDialog } from './openDialog';
export { topLayer } from './topLayer';
export { default as ZvDialog } from './ZvDialog.vue';
export { default as ZvStepDialog } from './ZvStepDialog.vue';
export { default as ZvToastBox } from './ZvToastBox.vue';
export { showNativeNotice } from './nativeNotice';
export { zvConfirm } from './zvConfirm';
export { zvInputBox } from './zvInputBox';
export { zvLimit } from './zvLimit';
export { zvModalMask } from './zvModalMask';
export { UNTIL_READ, zvToast, type ToastOptions } from './zvToast';
