/*
 * Registers the directives of the kit on a Vue app, under the names that templates use with `v-`
 * in front. Dragging is the one behaviour that the caller can choose: without a directive for it,
 * `noDragdrop` takes the name, so `v-dragdrop` resolves either way.
 */
import type { App, Directive } from 'vue';
import { noDragdrop, type DragdropBinding } from './directives/dragdrop';
import { vFocus } from '@shared/ui/directives/focus';
import { vPlaceholder } from '@shared/ui/directives/placeholder';
import { vLazyImage } from './directives/lazyImage';
import { vLazyLoad } from './directives/lazyLoad';
import { vScrollBottom } from './directives/scrollBottom';
import { vSelectBox } from './selection/selectBox';
import { vSelectItem } from './selection/selectItem';

/** Installs the element behaviours that every component of the window may use. */
export const kitPlugin = {
  // The default for `options` lets the plugin be installed by itself, as a test does.
  install(app: App, options: { dragdrop?: Directive<HTMLElement, DragdropBinding> } = {}): void {
    app.directive('focus', vFocus);
    app.directive('placeholder', vPlaceholder);
    app.directive('lazy-load', vLazyLoad);
    app.directive('lazy-image', vLazyImage);
    app.directive('scroll-bottom', vScrollBottom);
    app.directive('select-box', vSelectBox);
    app.directive('select-item', vSelectItem);
    app.directive('dragdrop', options.dragdrop ?? noDragdrop);
  },
};
