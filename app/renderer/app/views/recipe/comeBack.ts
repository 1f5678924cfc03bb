import { nextTick, onBeforeUnmount, watch } from 'vue';
import { onReturn } from '@shared/base/returns';

/** Runs when the user comes to the view, or back to the window while it is shown. */
export function useComeBack(isShown: () => boolean, run: () => void): void {
  const comeBack = () => void nextTick(() => isShown() && run());
  watch(isShown, comeBack);
  onBeforeUnmount(onReturn(comeBack));
}
