/*
 * Shows a member whether the account is still frozen and what can be done about it. GET asks the
 * store each time and draws either the way back into the client or the used space with the ways
 * out. Both buttons post to the same address, and POST leads back to GET, which decides anew.
 */
import { DELAY_DAYS } from '../store/accountStates';
import { html } from './html';
import { spaceMeter } from './cleanUp';
import { callClient, openOutside, problemLine, showPanel } from './layout';
import { forMembers } from './member';
import { sendOn, type Routes } from './visit';

const TITLE = '账号已被冻结';

/** The page that covers the client of a frozen account. It talks to it by `zyvo:` addresses. */
export const frozenRoutes: Routes = {
  'GET /vip_frozen': forMembers((visit, member) => {
    const { accountStates } = member.store;
    const { uin } = member.account;
    // Comes first, so whoever has freed enough space gets this page even at `?checked`, without
    // the complaint below. The script and the button use the same client address.
    if (!accountStates.isFrozen(uin)) {
      const body = html`<p class="mark done" aria-hidden="true">✓</p>
        <h1>账号已解冻</h1>
        <div class="stack foot">
          <a class="button primary" href="zyvo://freeze/refresh">进入Zyvo</a>
        </div>`;
      return showPanel(visit, '账号已解冻', body, { script: callClient('freeze/refresh') });
    }
    // The button is offered only while the count of delays is 0 or not set.
    const mayDelay = !accountStates.of(uin).apply_delay_count;
    const delay = html`<button name="delay">申请延期${String(DELAY_DAYS)}天</button>`;
    // Needs the full address of the service, since the page is to open outside the client's frame.
    const cleanUp = openOutside(`${visit.core.address()}/disk/cleardir`);
    const body = html`<p class="mark alert" aria-hidden="true">!</p>
      <h1>${TITLE}</h1>
      <p class="quiet">存储空间长期超额，文件暂时无法查看和下载。清理至可用空间内即可解冻。</p>
      <div class="stack" style="gap: 0">${spaceMeter(member)}</div>
      <div class="stack foot">
        ${problemLine(visit.url.searchParams.has('checked') ? '存储空间仍然超额，请继续清理' : '')}
        <a class="button primary" href="${cleanUp}">清理云盘</a>
        <form class="stack" style="grid-auto-flow: column; grid-auto-columns: 1fr" method="post">
          <button>我已清理</button>${mayDelay ? delay : ''}
        </form>
      </div>
      <p class="row tabs">
        <a href="zyvo://freeze/logout">切换账号</a><a href="zyvo://web/close">退出</a>
      </p>`;
    showPanel(visit, TITLE, body, { script: callClient('freeze/ready') });
  }),

  'POST /vip_frozen': forMembers((visit, { store, account }) => {
    // A browser sends only the name of the button that was pressed. The other button has none, so
    // it changes nothing and merely has the state looked at again.
    if (visit.form.has('delay')) store.accountStates.delayFreeze(account.uin);
    sendOn(visit, '/vip_frozen?checked');
  }),
};
