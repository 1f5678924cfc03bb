import { reactive, watch } from 'vue';
import type { HttpProxy } from '@bridge';
import { bridge } from '@shared/bridge';

export type ProxyFields = Record<keyof typeof noTexts, string> & Pick<HttpProxy, 'netType'>;

const noTexts = { proxyUrl: '', proxyPort: '', proxyUser: '', proxyPassword: '' };

/**
 * The fields of the network tab, which the main process holds as its pending proxy. They begin with
 * the proxy in force, so nothing is left of an edit that was cancelled.
 */
export function usePendingProxy(current: HttpProxy): ProxyFields {
  const shown = reactive(fieldsOf(current));
  let remembered = { ...shown };
  watch(
    () => shown.netType,
    function onSelectDataChange(netType) {
      if (netType === 'none') remembered = { ...shown };
      Object.assign(shown, netType === 'none' ? noTexts : { ...remembered, netType });
    },
    { flush: 'sync' },
  );
  watch(
    shown,
    function onDataChange() {
      bridge().autoLauncherService.setLastHttpProxy({ ...shown });
    },
    { immediate: true },
  );
  return shown;
}

/** Whatever way a record writes its port and its empty fields. */
export function isSameProxy(one: HttpProxy, other: HttpProxy): boolean {
  return JSON.stringify(fieldsOf(one)) === JSON.stringify(fieldsOf(other));
}

function fieldsOf(proxy: HttpProxy): ProxyFields {
  return {
    proxyUrl: proxy.proxyUrl ?? '',
    proxyPort: String(proxy.proxyPort ?? ''),
    proxyUser: proxy.proxyUser ?? '',
    proxyPassword: proxy.proxyPassword ?? '',
    netType: proxy.netType,
  };
}
