/*
 * Answers a visitor with the pages around being let in: the password form, with the status and
 * complaint that letIn passes along, and the notice that a download begins. Both write the
 * response themselves, so letIn returns nothing after them.
 */
import { html } from '../../site/html';
import { avatar } from '../../site/avatar';
import { howToKeepDownloads } from '../../site/keepDownloads';
import { problemLine, showOutcome, showPage } from '../../site/layout';
import type { Visit } from '../../site/visit';
import type { Share } from '../../store/shares';

/** It tells who shares, and nothing of what. */
export function showPasswordForm(
  visit: Visit,
  share: Share,
  problem = { status: 200, text: '' },
): void {
  const { nickname } = visit.core.store.accounts.byUin(share.maker)!;
  // Without an action the form posts to the current address, so a wish in the query, such as
  // `download`, outlives the password.
  const body = html`<form class="narrow centred" method="post">
    ${avatar(nickname)}
    <h1><bdi>${nickname}</bdi>的分享</h1>
    <label class="field">
      请输入分享密码
      <input
        name="pwd"
        autocomplete="off"
        autocapitalize="none"
        spellcheck="false"
        required
        autofocus
      />
    </label>
    ${problemLine(problem.text)}
    <button class="primary">确定</button>
  </form>`;
  showPage(visit, `${nickname}的分享`, body, { status: problem.status });
}

/** Takes the place of the form, which would stay with its last complaint while the browser downloads. */
export function showDownload(visit: Visit, address: string): void {
  // The browser requests the file at once, and this page stays in view while it is saved.
  visit.response.setHeader('refresh', `0;url=${address}`);
  const next = html`${howToKeepDownloads(visit)}
    <a class="button" href="${visit.url.pathname}">返回分享</a>`;
  showOutcome(visit, { status: 200, mark: 'done', text: '开始下载', next });
}
