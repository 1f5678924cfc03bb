import { html } from '../../site/html';
import { trustedAddress } from '../../site/webSignIn';
import { showMessage, showPage } from '../../site/layout';
import type { Routes, Visit } from '../../site/visit';

/** The pages by which the chat app and its social space pass a link on. */
export const passOnRoutes: Routes = {
  'GET /share/kesh': (visit) => showPassOn(visit, '分享到Kesh'),
  'GET /share/keshnook': (visit) => showPassOn(visit, '分享到Keshnook'),
};

function showPassOn(visit: Visit, title: string): void {
  const query = visit.url.searchParams;
  const address = trustedAddress(visit, query.get('url'));
  if (!address) return showMessage(visit, 400, '链接无效');
  const body = html`<div class="narrow stack">
    <h1>${title}</h1>
    <p class="quiet">复制下面的内容，发送给好友</p>
    <div class="box stack">
      <strong>${query.get('title') ?? ''}</strong>
      <p class="written">${query.get('desc') ?? ''}</p>
      <a class="written" href="${address}">${address}</a>
    </div>
  </div>`;
  showPage(visit, title, body);
}
