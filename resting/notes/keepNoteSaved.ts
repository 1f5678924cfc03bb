import { router } from '@core/router';
import { store } from '@core/store';

const SAVING_INTERVAL = 10_000;

/** Saves from time to time while the view is shown, when it is left and before the page goes. */
export function keepNoteSaved(): void {
  const save = () => void store.dispatch('note/autoSave');
  let timer: ReturnType<typeof setInterval> | undefined = setInterval(save, SAVING_INTERVAL);

  router.beforeEach((to, from) => {
    if (from.name === 'note' && to.name !== 'note') {
      save();
      clearInterval(timer);
      timer = undefined;
    } else if (to.name === 'note') timer ??= setInterval(save, SAVING_INTERVAL);
  });

  window.addEventListener('beforeunload', (event) => {
    const { contentChanged, unsaved } = store.state.note!;
    // The editor tells of the last keys a little later; this save finds them.
    save();
    if (contentChanged || unsaved.size > 0) event.returnValue = '您可能有数据没有保存';
  });
}
