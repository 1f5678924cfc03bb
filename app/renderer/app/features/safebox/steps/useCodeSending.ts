/*
 * Requests a code for phone or mail and blocks the next request for 120 seconds. `send` starts the
 * countdown without waiting for the answer, `label` follows it, and unmounting stops the timer.
 */
import { computed, onUnmounted, ref } from 'vue';
import { useWindowStore } from '@core/store';
import { channels, type CodeMode } from '../methods';

const PAUSE_SECONDS = 120;

/** A step's button that sends a code, and then counts down whatever came of it. */
export function useCodeSending(mode: CodeMode) {
  const store = useWindowStore();
  const countdown = ref(0);
  let timer: ReturnType<typeof setInterval> | undefined;
  onUnmounted(() => clearInterval(timer));

  function send(verify_id: string): void {
    // Also keeps a second interval from starting beside a running one, whose handle would be lost.
    if (countdown.value > 0) return;
    void store.dispatch('safebox/sendVerifyCode', { verify_type: channels[mode].type, verify_id });
    countdown.value = PAUSE_SECONDS;
    timer = setInterval(() => {
      countdown.value -= 1;
      if (countdown.value === 0) clearInterval(timer);
    }, 1000);
  }

  const label = computed(() => (countdown.value > 0 ? `重发${countdown.value}s` : '发送验证码'));
  return { countdown, label, send };
}
