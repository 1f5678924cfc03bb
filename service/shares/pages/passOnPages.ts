/*
 * Serves two pages, differing only in their title, that show a link's title, description and
 * address for a visitor to copy. Both routes go through `showPassOn`, which takes the three texts
 * from the query, and `COPY` runs in the browser on the markup built there. That script finds
 * `.box` and the first `button` by selector, so markup and script have to change together.
 */
import { html } from '../../site/html';
import { trustedAddress } from '../../site/webSignIn';
import { showMessage, showPage } from '../../site/layout';
import type { Routes, Visit } from '../../site/visit';

/** The pages by which the chat app and its social space pass a link on. */
export const passOnRoutes: Routes = {
  'GET /share/kesh': (visit) => showPassOn(visit, '分享到Kesh'),
  'GET /share/keshnook': (visit) => showPassOn(visit, '分享到Keshnook'),
};

/** Plain HTTP has no clipboard but what the browser itself copies from a selection. */
const COPY = `
  const box = document.querySelector('.box');
  const text = [...box.children].map((part) => part.textContent).filter(Boolean).join('\\n');
  document.querySelector('button').onclick = ({ target }) => {
    getSelection().selectAllChildren(box);
    const fill = (event) => {
      event.clipboardData.setData('text/plain', text);
      event.preventDefault();
    };
    addEventListener('copy', fill, { once: true });
    const isCopied = document.execCommand('copy');
    if (isCopied) getSelection().removeAllRanges();
    target.textContent = isCopied ? '已复制' : '请手动复制选中的内容';
  };
`;

function showPassOn(visit: Visit, title: string): void {
  const query = visit.url.searchParams;
  const address = trustedAddress(visit, query.get('url'));
  if (!address) return showMessage(visit, 400, '链接无效');
  // An absent title or description becomes an empty element, which `COPY` drops with
  // `filter(Boolean)`, so it leaves no blank line in the copied text.
  const body = html`<div class="narrow stack">
    <h1>${title}</h1>
    <p class="quiet">复制下面的内容，发送给好友</p>
    <div class="box stack">
      <strong>${query.get('title') ?? ''}</strong>
      <p class="written">${query.get('desc') ?? ''}</p>
      <a class="written" href="${address}">${address}</a>
    </div>
    <button type="button" class="primary">复制</button>
  </div>`;
  showPage(visit, title, body, { script: COPY });
}
