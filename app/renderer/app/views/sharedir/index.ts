/**
 * Shared groups. Their list is `ZvSharedirList`, with a `ZvSharedirItem` for each; what the open one holds is a
 * folder view, with the columns of `sharedirModule`.
 */
import { router } from '@core/router';
import { store } from '@core/store';
import { sharedirModule } from './sharedirModule';
import ZvSharedir from './ZvSharedir.vue';

store.registerModule('sharedir', sharedirModule);

router.beforeResolve((to, from) => {
  if (to.name === 'sharedir' && to.path.includes('/sharedir/')) {
    void store.dispatch('sharedir/openDirByKey', to.path.split('/').at(-1)!);
  } else if (from.path.includes('/sharedir/') && to.path === '/disk/sharedir') {
    void store.dispatch('sharedir/returnRoot');
  }
});

export default ZvSharedir;
