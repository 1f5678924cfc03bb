import { onScopeDispose, shallowRef } from 'vue';

export interface LoadMessage {
  text: string;
  look: 'loading' | 'done' | 'failed';
}

/** What takes longer is said to be on its way. */
export const SLOW_LOADING = 300;
const OUTCOME_STAYS = 2000;

/** A message about a picture's loading; its outcome goes away by itself. */
export function useLoadMessage() {
  const message = shallowRef<LoadMessage>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  function set(next?: LoadMessage): void {
    clearTimeout(timer);
    message.value = next;
    if (next && next.look !== 'loading') timer = setTimeout(() => set(), OUTCOME_STAYS);
  }
  onScopeDispose(set);

  return {
    message,
    clear: () => set(),
    show: (look: LoadMessage['look'], text: string) => set({ look, text }),
    /** Says so only when the loading takes longer than `delay`. */
    announceAfter(delay: number, text: string): void {
      set();
      timer = setTimeout(() => set({ look: 'loading', text }), delay);
    },
  };
}
