import { reactive } from 'vue';
import { mountAtPageEnd } from '../dialogs/mountAtPageEnd';
import { createProgress, type Progress, type ProgressTotal } from './progressState';
import ZvProgress from './ZvProgress.vue';

const HIDING_TIME = 2000;
/** It doesn't tell what is done, so it also shows that a password is on its way. */
export const SOME_WORK = '正在处理';

interface Toast {
  state: { visible: boolean };
  progress: Progress;
  remove(): void;
}

let toast: Toast | undefined;

/** One line that shows how far a piece of work over many items is. There is one at a time. */
export const zvProgress = {
  /** While the line is there for other work, it only takes the total. */
  show(message: string, total?: ProgressTotal): void {
    if (toast?.state.visible) return toast.progress.update(undefined, total);
    toast?.remove();
    const state = reactive({ visible: true });
    const progress = createProgress(total);
    const place = document.createElement('div');
    place.classList.toggle('before-sign-in', message === SOME_WORK);
    const remove = mountAtPageEnd(ZvProgress, { message, progress, state }, place);
    toast = { state, progress, remove };
  },

  update(progressed?: number, total?: ProgressTotal): void {
    if (!toast) throw new Error('zv-progress not inited');
    toast.progress.update(progressed, total);
  },

  hide(): void {
    const hidden = toast;
    if (!hidden?.state.visible) return;
    hidden.state.visible = false;
    setTimeout(() => {
      if (toast !== hidden) return;
      hidden.remove();
      toast = undefined;
    }, HIDING_TIME);
  },

  isProgressing: (): boolean => toast?.state.visible ?? false,
};
