/*
 * Takes feedback and appeals through forms and stores them as letters. A GET draws an empty form;
 * a POST goes through `takeLetter`, whose answer is either an empty string for success or the
 * problem, with which the same form is drawn again, still filled in. Feedback is open to visitors
 * without an account and is shown as a panel that talks to the frame around it. Appeals need a
 * signed-in member, take their subject from the address, and end at the list of that member's own
 * appeals.
 */
import { html, join, type Markup } from '../pages/html';
import { browserAccount } from '../pages/webSignIn';
import type { Letter } from '../store/letters';
import { dayText, problemLine, showPage, showPanel } from './layout';
import { forMembers } from './member';
import { acknowledge, sendOn, type Routes, type Visit } from './visit';

/**
 * Both limits count UTF-16 units. They stand in the form's `maxlength` and are checked again in
 * `takeLetter`, since a request need not come from the form.
 */
const LONGEST_TEXT = 2000;
const LONGEST_LINE = 200;
/**
 * The keys are the values that the form sends; the texts are what the visitor sees and what is
 * stored as the letter's subject.
 */
const topics = { suggestion: '功能建议', problem: '遇到问题' };

/** Outside a frame there is nobody to close the page, and so no button for it. */
const TALK_TO_CLIENT = `const tell = (action) => parent.postMessage({ action }, '*');
const closer = document.querySelector('#close');
if (parent === window) closer.remove();
closer.onclick = () => tell('close');
if (!document.forms[0]) tell('send_succeed');`;

/** Feedback and appeals, which whoever runs the service reads. */
export const letterRoutes: Routes = {
  'GET /feedback.html': (visit) => showFeedbackForm(visit, ''),

  'POST /feedback.html'(visit) {
    // A missing or unknown topic counts as a suggestion, so only one of the two known texts can
    // become the subject.
    const subject = visit.form.get('topic') === 'problem' ? topics.problem : topics.suggestion;
    const problem = takeLetter(visit, 'feedback', subject);
    if (problem) return showFeedbackForm(visit, problem);
    const body = html`<p class="mark done" style="margin-top: -20px" aria-hidden="true">✓</p>
      <h1>感谢你的反馈</h1>
      <button id="close" class="primary foot">完成</button>`;
    // This page has no form, and by that `TALK_TO_CLIENT` knows that the letter was taken and
    // posts `send_succeed`. A form on this page would silence that message.
    showPanel(visit, '感谢你的反馈', body, { script: TALK_TO_CLIENT });
  },

  'POST /product/16980': acknowledge,

  'GET /appeal': forMembers((visit) => showAppealForm(visit, '')),

  'POST /appeal': forMembers((visit) => {
    // The form has no `action`, so it posts to the address it was opened by. The query is
    // therefore still there, and the subject is worked out from it again instead of being sent as
    // a field.
    const problem = takeLetter(visit, 'appeal', appealSubject(visit));
    if (problem) showAppealForm(visit, problem);
    else sendOn(visit, '/appeal/my_appeal');
  }),

  'GET /appeal/my_appeal': forMembers((visit, { store, account }) => {
    const appeals = store.letters.appealsOf(account.uin).map(
      ({ subject, text, created }) =>
        html`<h2>${subject}</h2>
          <p class="written">${text}</p>
          <p class="quiet">${dayText(created)} 已提交</p>`,
    );
    const list = appeals.length > 0 ? join(appeals) : html`<p class="empty">暂无申诉记录</p>`;
    showPage(
      visit,
      '我的申诉',
      html`<h1>我的申诉</h1>
        ${list}`,
    );
  }),
};

function showFeedbackForm(visit: Visit, problem: string): void {
  // What was posted wins over `_show`, so a refused form keeps the visitor's choice. If neither
  // names a topic, no option is marked and the browser takes the first.
  const chosen = visit.form.get('topic') ?? visit.url.searchParams.get('_show');
  const options = Object.entries(topics).map(
    ([name, text]) =>
      html`<option value="${name}" ${name === chosen ? 'selected' : ''}>${text}</option>`,
  );
  const body = html`<form method="post">
    <label class="field"
      >类型<select name="topic">
        ${join(options)}
      </select></label
    >
    ${letterFields(visit, '问题或建议', problem)}
    <div class="row end foot">
      <button type="button" id="close">取消</button>
      <button class="primary">提交</button>
    </div>
  </form>`;
  showPanel(visit, '帮助与反馈', body, { script: TALK_TO_CLIENT, status: problem ? 400 : 200 });
}

function showAppealForm(visit: Visit, problem: string): void {
  const body = html`<form method="post">
    <h1>申诉</h1>
    <p class="quiet written">${appealSubject(visit)}</p>
    ${letterFields(visit, '申诉理由', problem)}
    <div class="row apart">
      <a href="/appeal/service_agreement">Zyvo服务协议</a>
      <button class="primary">提交</button>
    </div>
  </form>`;
  showPage(visit, '申诉', body, { status: problem ? 400 : 200 });
}

function appealSubject({ url: { searchParams: query } }: Visit): string {
  // This type concerns the whole sharing function, so no file or link is named.
  if (query.get('appeal_type') === '3') return '分享功能被停用';
  const name = query.get('filename') ?? '';
  const key = query.get('share_key') || query.get('file_id');
  // `share_key=abc&filename=plan.txt` gives "分享链接 plan.txt（abc）"; with `file_id=abc` in its place
  // it begins with "文件". Subject and key are cut separately, so a long name can't push the key
  // out, and the whole stays within 402 units.
  const subject = `${query.get('share_key') ? '分享链接' : '文件'} ${name}`.slice(0, LONGEST_LINE);
  return key ? `${subject}（${key.slice(0, LONGEST_LINE)}）` : subject;
}

/**
 * The text starts on a new line at the left margin on purpose: HTML drops one line break right
 * after `<textarea>`, but would keep indentation as part of the text.
 */
function letterFields({ form }: Visit, label: string, problem: string): Markup {
  return html`<label class="field">
      ${label}
      <textarea name="text" rows="8" maxlength="${String(LONGEST_TEXT)}" required>
${form.get('text') ?? ''}</textarea>
    </label>
    <label class="field">
      联系方式（选填）
      <input
        name="contact"
        maxlength="${String(LONGEST_LINE)}"
        value="${form.get('contact') ?? ''}"
      />
    </label>
    ${problemLine(problem)}`;
}

/** Answers why the letter was not taken. */
function takeLetter({ core, request, form }: Visit, kind: Letter['kind'], subject: string): string {
  // Browsers send line breaks as two characters but count one for `maxlength`. Without the
  // replacement, a text of 2000 with 50 breaks would arrive as 2050 and be refused.
  const text = form.get('text')?.replaceAll('\r\n', '\n').trim() ?? '';
  const contact = form.get('contact')?.trim() ?? '';
  if (!text) return '请填写内容';
  if (text.length > LONGEST_TEXT || contact.length > LONGEST_LINE) return '内容过长';
  // Feedback may come from somebody who isn't signed in; the letter is then stored with `null` for
  // the account.
  const uin = browserAccount(core, request) ?? null;
  const isTaken = core.store.letters.add({ kind, uin, subject, text, contact });
  return isTaken ? '' : '提交过于频繁，请稍后再试';
}
