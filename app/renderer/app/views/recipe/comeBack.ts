import { nextTick, onBeforeUnmount, onMounted, watch } from 'vue';

const returns = ['focus', 'online'];

/** Runs when the user comes to the view, or back to the window or the network while it is shown. */
export function useComeBack(isShown: () => boolean, run: () => void): void {
  const comeBack = () => void nextTick(() => isShown() && run());
  watch(isShown, comeBack);
  onMounted(() => returns.forEach((name) => window.addEventListener(name, comeBack)));
  onBeforeUnmount(() => returns.forEach((name) => window.removeEventListener(name, comeBack)));
}
