import type { IncomingMessage } from 'node:http';
import { isThisMachine } from '@base/settings/localAddress';
import { html, type Markup } from './html';

/**
 * Chromium holds back every file that comes over plain HTTP from another machine, with a sign that is easily
 * missed. Pages that offer downloads say how to keep them, where that browser shows them so.
 */
export function howToKeepDownloads(visit: { request: IncomingMessage; url: URL }): Markup | string {
  const { host = '', 'user-agent': browser = '' } = visit.request.headers;
  const { protocol } = visit.url;
  const isTrusted = protocol === 'https:' || isThisMachine(new URL(`http://${host}`).hostname);
  if (isTrusted || !browser.includes('Chrome/')) return '';
  return html`<p class="quiet block keep-downloads">
    浏览器提示“已阻止不安全的下载”时，请在它的下载列表中选择“保留”，文件才会存下来
  </p>`;
}
