/*
 * Shows a single popup notice by the key in its address, marks it as read for the signed-in
 * account, and calls the client once the page has loaded.
 */
import { html } from './html';
import { browserAccount } from './webSignIn';
import { callClient, openOutside, showMessage, showPanel } from './layout';
import type { Routes } from './visit';

/** A notice in a small window of the client. Who was shown it is not shown it again. */
export const noticeRoutes: Routes = {
  'GET /notice/*'(visit) {
    const { serviceNotices } = visit.core.store;
    const notice = serviceNotices.byId(Number(visit.key));
    // A notice of another kind is answered just like one that doesn't exist.
    if (notice?.kind !== 'popup') return showMessage(visit, 410, '通知不存在');
    const uin = browserAccount(visit.core, visit.request);
    // Without an account the notice is still shown, but there is nobody to mark it for.
    if (uin !== undefined) serviceNotices.markRead(notice.id, uin);
    const { title, text, link } = notice;
    const body = html`<p class="mark" aria-hidden="true">i</p>
      <h1>${title}</h1>
      <p class="quiet written">${text}</p>
      <div class="stack foot">
        <a class="button primary" href="zyvo://web/close">我知道了</a>
        ${link && html`<a class="button" href="${openOutside(link)}">查看详情</a>`}
      </div>`;
    showPanel(visit, title, body, { script: callClient('web/ready') });
  },
};
