/*
 * Installs on the app, the body and the window what no single view owns. Plugins come first, then
 * the leads and dialogs that shared code calls without knowing this window, and finally listeners
 * that hand page events to the emitter.
 */
import type { App } from 'vue';
import { emitter } from '@core/emitter';
import { provideDialogs } from '@core/user/windowDialogs';
import { vDragdrop } from '@features/dragdrop';
import { accountDialogs } from '@features/account';
import { showAsked } from '@shared/requests/asked';
import { dialogsPlugin, provideLeads, showWhile, zvConfirm, zvToast } from '@shared/ui';
import { kitPlugin } from '@kit/plugin';
import { leads } from './leads';

/** What holds for the whole page: element behaviours, dialogs, menus and clicks. */
export function setUpPage(app: App): void {
  app.use(kitPlugin, { dragdrop: vDragdrop }).use(dialogsPlugin);
  showAsked((request, since) => void showWhile(request, undefined, since).catch(() => {}));
  provideLeads(leads);
  provideDialogs({
    toast: zvToast,
    // Set after the spread, so a caller's options cannot switch it off.
    alert: (options) => zvConfirm.alert({ ...options, beforeSignIn: true }),
    ...accountDialogs,
  });
  document.body.addEventListener('contextmenu', (event) => {
    // Only the tag of the clicked element itself decides; its parents are not looked at.
    const { tagName } = event.target as Element;
    // The main process shows the editing menu for fields.
    if (!['INPUT', 'TEXTAREA'].includes(tagName.toUpperCase())) event.preventDefault();
  });
  window.addEventListener('beforeunload', () => emitter.emit('window:beforeunload'));
  document.body.addEventListener('click', (event) => emitter.emit('uievent:click', event));
}
