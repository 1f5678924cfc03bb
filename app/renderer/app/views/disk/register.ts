import { bridge } from '@shared/bridge';
import { router } from '@core/router';
import { store } from '@core/store';
import { diskModule } from './diskModule';

/** Adds the drive's store module, and lets addresses open its folders. */
export function register(): void {
  store.registerModule('disk', diskModule);

  // The main process fetches the first page of the next start in the same order.
  store.watch(
    ({ disk }) => disk!.loadParams.sortField,
    (field) => void bridge().preferences.setCommonField('disk_sort_field', field),
    { immediate: true },
  );

  // The guard also sees the navigation that loaded this view.
  router.beforeResolve((to, from) => {
    if (to.name === 'disk' && to.path.includes('/folder/')) {
      void store.dispatch('disk/openDirByKey', to.path.split('/').at(-1)!);
    } else if (from.path.includes('/folder/') && to.path === '/disk') {
      void store.dispatch('disk/returnRoot');
    }
  });
}
