import { reactive } from 'vue';
import { openDialog } from '@shared/ui';
import {
  createProgress,
  type Progress,
  type ProgressTotal,
} from '@shared/ui/progress/progressState';
import ZvProgressBox from './ZvProgressBox.vue';

export interface ProgressBoxProperties {
  /** Extra style class names of the dialog. */
  cls?: string;
  title?: string;
  msg?: string;
  /** The line under the bar, such as the item's name. */
  desc?: string;
  btnText?: string;
  /** Whether the progress stands behind `msg`; it does when missing. */
  showProcessText?: boolean;
}

export interface ProgressBoxOptions extends ProgressBoxProperties {
  total?: ProgressTotal;
  /** Whether the button is there from the start; it is when missing. */
  showBtn?: boolean;
  /** The button was clicked. The dialog stays until `hide`. */
  cancel?: () => void;
}

interface Box {
  state: { hasButton: boolean };
  progress: Progress;
  close(): void;
}

let box: Box | undefined;

/** A dialog over the page that shows how far one long piece of work is. There is one at a time. */
export const zvProgressBox = {
  /** An open dialog only starts over with the new total. */
  show(options: ProgressBoxOptions): void {
    const { total, showBtn = true, cancel, ...texts } = options;
    if (box) return box.progress.update(0, total);
    const state = reactive({ hasButton: showBtn });
    const progress = createProgress(total);
    const props = { ...texts, progress, state, onCancel: () => cancel?.() };
    const { close } = openDialog(ZvProgressBox, () => props, { asksNothing: true });
    box = { state, progress, close };
  },
  update(progressed?: number, total?: ProgressTotal): void {
    openBox().progress.update(progressed, total);
  },
  setBtnStatus(visible: boolean): void {
    openBox().state.hasButton = visible;
  },
  hide(): void {
    box?.close();
    box = undefined;
  },
  isProgressing: (): boolean => box !== undefined,
};

function openBox(): Box {
  if (!box) throw new Error('zv-progress-box not inited');
  return box;
}
