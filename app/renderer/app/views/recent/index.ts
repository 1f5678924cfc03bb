/*
 * Registers the recent view's store module and lets its content be forgotten only while the view
 * is not shown.
 */
import { showsItems } from '@core/changes';
import { isShown } from '@core/place';
import { store } from '@core/store';
import { recentModule } from './recentModule';
import ZvRecent from './ZvRecent.vue';

store.registerModule('recent', recentModule);

showsItems('recent', {
  lacks: () => true,
  forget: () => isShown('recent') || store.commit('recent/forget'),
});

export default ZvRecent;
