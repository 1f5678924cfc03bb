/*
 * Takes feedback through a form that works both in the client's frame and as a page in a browser.
 * A POST is checked and stored by `takeFeedback`, whose answer is the problem, or an empty string
 * on success. A problem brings the form back with what was typed; success leads on to `?sent`, so
 * that loading the page anew sends nothing twice. Since a frame may not be signed in, the client
 * can leave the writer's name in a cookie first, which is read when no account is known.
 */
import type { IncomingMessage } from 'node:http';
import { cookiesNamed } from '../http/cookies';
import { html, join, type Markup } from './html';
import { browserAccount, setCookie } from './webSignIn';
import { problemLine, showPage, showPanel } from './layout';
import { acknowledge, sendOn, type Routes, type Visit } from './visit';

const LONGEST_TEXT = 2000;
/**
 * Limits the contact in letters as `length` counts them, and the nickname in code points.
 */
const LONGEST_LINE = 200;
const WRITER_COOKIE = 'zyvo_writer';
const topics = { suggestion: '功能建议', problem: '遇到问题' };

/**
 * Outside a frame there is nobody to close the page, and so no button for it. Esc leads to that button first when
 * something was written.
 */
const TALK_TO_CLIENT = `const tell = (action) => parent.postMessage({ action }, '*');
const closer = document.querySelector('#close');
const [form] = document.forms;
if (parent === window) closer.remove();
closer.onclick = () => tell('close');
if (!form) tell('send_succeed');
document.onkeydown = (event) => {
  if (event.key !== 'Escape' || !form?.text.value || event.target.closest('#close, option')) return;
  event.preventDefault();
  closer.focus();
};`;

/** The form for feedback, which whoever runs the service reads. */
export const feedbackRoutes: Routes = {
  'GET /feedback.html'(visit) {
    // `?sent` has no value, so only its presence is tested.
    if (!visit.url.searchParams.has('sent')) return showFeedbackForm(visit, '');
    const body = html`<p class="mark done" aria-hidden="true">✓</p>
      <h1>感谢你的反馈</h1>
      <button id="close" class="primary foot">完成</button>`;
    show(visit, '感谢你的反馈', body);
  },

  'POST /feedback.html'(visit) {
    const problem = takeFeedback(visit);
    if (problem) showFeedbackForm(visit, problem);
    else sendOn(visit, '/feedback.html?sent');
  },
};

export const feedbackWriterRoutes: Routes = {
  /** The client's frames are not signed in, so it says beforehand who opens the form. */
  'POST /product/16980'(visit) {
    // Cut by code points, not by `slice` on the string: half an emoji at the end would make
    // `encodeURIComponent` throw.
    const letters = [...(visit.form.get('nickname') ?? '')].slice(0, LONGEST_LINE);
    const cookie = `${WRITER_COOKIE}=${encodeURIComponent(letters.join(''))}`;
    setCookie(visit.core, visit.response, cookie, '/feedback.html');
    acknowledge(visit);
  },
};

function showFeedbackForm(visit: Visit, problem: string): void {
  const typed = (name: string) => visit.form.get(name) ?? '';
  // What was sent wins over `_show` in the address, so a refused form keeps its topic. On a first
  // visit `_show` can choose one beforehand.
  const chosen = visit.form.get('topic') ?? visit.url.searchParams.get('_show');
  const options = Object.entries(topics).map(
    ([name, text]) =>
      html`<option value="${name}" ${name === chosen ? 'selected' : ''}>${text}</option>`,
  );
  // HTML drops one line break right after the opening `textarea` tag. The typed text starts on a
  // new line there, so a break of its own at the beginning survives.
  const body = html`<form method="post">
    <h1 class="own-title">帮助与反馈</h1>
    <label class="field"
      >类型<select name="topic">
        ${join(options)}
      </select></label
    >
    <label class="field">
      问题或建议
      <textarea name="text" rows="8" maxlength="${String(LONGEST_TEXT)}" required>
${typed('text')}</textarea>
    </label>
    <label class="field">
      联系方式（选填）
      <input name="contact" maxlength="${String(LONGEST_LINE)}" value="${typed('contact')}" />
    </label>
    ${problemLine(problem)}
    <div class="row end foot">
      <button type="button" id="close">取消</button>
      <button class="primary">提交</button>
    </div>
  </form>`;
  show(visit, '帮助与反馈', body, problem ? 400 : 200);
}

/** In the client's frame, which has a title; in a browser as a page like the others. */
function show(visit: Visit, title: string, body: Markup, status = 200): void {
  // A request without this header counts as framed and gets the panel.
  const isAlone = visit.request.headers['sec-fetch-dest'] === 'document';
  const style = '.panel:has(.mark) { padding-top: 12px }';
  (isAlone ? showPage : showPanel)(visit, title, body, { script: TALK_TO_CLIENT, style, status });
}

/** Answers why it was not taken. */
function takeFeedback({ core, request, form }: Visit): string {
  const subject = form.get('topic') === 'problem' ? topics.problem : topics.suggestion;
  // Browsers send each line break as two characters but count one for `maxlength`. A text of 2000
  // with 10 breaks arrives as 2010 and would be refused unless they are joined first.
  const text = form.get('text')?.replaceAll('\r\n', '\n').trim() ?? '';
  const contact = form.get('contact')?.trim() ?? '';
  if (!text) return '请填写内容';
  if (text.length > LONGEST_TEXT || contact.length > LONGEST_LINE) return '内容过长';
  const uin = browserAccount(core, request) ?? null;
  // The cookie only counts without an account. Writer `A` and contact `123` are then stored as `A,
  // 123`; an empty one leaves no comma.
  const writer = uin ? '' : nameInCookie(request);
  const isTaken = core.store.feedback.add({
    ...{ uin, subject, text },
    contact: [writer, contact].filter(Boolean).join(', '),
  });
  return isTaken ? '' : '提交过于频繁，请稍后再试';
}

/**
 * `URLSearchParams` undoes the encoding, `A%26B` to `A&B`, and unlike `decodeURIComponent` doesn't
 * throw on a malformed value. Without the cookie the name is empty, never null, because `name=` is
 * always there.
 */
function nameInCookie(request: IncomingMessage): string {
  const [name = ''] = cookiesNamed(request, WRITER_COOKIE);
  return new URLSearchParams(`name=${name}`).get('name')!;
}
