import { ref } from 'vue';

const A_MINUTE = 60_000;
const midnight = () => new Date().setHours(0, 0, 0, 0);
const lastSeen = ref(midnight());

/** When today began. Whatever is drawn by it is drawn anew on the next day. */
export function today(): number {
  void lastSeen.value;
  return midnight();
}

/** The window may stay open for weeks, and sleep over midnight. */
export function followDays(): void {
  setInterval(() => (lastSeen.value = midnight()), A_MINUTE);
}
