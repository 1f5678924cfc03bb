import { onBeforeUnmount, onMounted } from 'vue';
import { parseRecord } from '@shared/base/parseRecord';
import { serviceAddress } from '@shared/base/serviceAddress';

/**
 * While the component is shown, tells it what the service's framed pages say: a plain text, or the
 * `action` of a record or of its JSON text. Pages of any other origin are not heard.
 */
export function useServiceMessages(hear: (action: unknown) => void): void {
  const { origin } = new URL(serviceAddress('/'));
  const listen = ({ origin: sender, data }: MessageEvent<unknown>) => {
    if (sender !== origin) return;
    if (typeof data === 'string') hear(parseRecord(data).action ?? data);
    else hear((Object(data) as { action?: unknown }).action);
  };
  onMounted(() => window.addEventListener('message', listen));
  onBeforeUnmount(() => window.removeEventListener('message', listen));
}
