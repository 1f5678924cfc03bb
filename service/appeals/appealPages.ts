/*
 * Builds the markup for the service agreement, the appeal form and the list of appeals. The
 * functions only turn their arguments into `Markup`; checking and storing happen where they are
 * called. The form carries the subject and the file's key in hidden fields, so both come back with
 * the reason when it is sent.
 */
import { html, join, type Markup } from '../site/html';
import type { Appeal } from './appeals';

/**
 * Limits the text field and also the cut made on arrival, because `maxlength` binds only browsers.
 */
export const LONGEST_REASON = 1000;

export function agreement(): Markup {
  return html`<h1>Morvane服务协议</h1>
    <h2>你的内容</h2>
    <p>你保存的文件属于你。除非你主动分享，其他用户无法访问。</p>
    <h2>不允许的内容</h2>
    <p>严禁存储、处理、传输、发布任何涉密、色情、暴力、侵权等违法违规信息。</p>
    <h2>违规处理与申诉</h2>
    <p>违规的文件可能被禁止预览和分享，账号的分享功能也可能被禁用。如有异议，可以提交申诉。</p>`;
}

export function appealForm(subject: string, file: string): Markup {
  return html`<form method="post" action="/appeal">
    <h1>申诉</h1>
    <div class="field">
      申诉对象
      <p class="box">${subject || '其他'}</p>
    </div>
    <input type="hidden" name="filename" value="${subject}" />
    <input type="hidden" name="file_id" value="${file}" />
    <label class="field">
      申诉理由
      <textarea name="reason" rows="6" maxlength="${String(LONGEST_REASON)}" required></textarea>
    </label>
    <p class="row end block"><button class="primary">提交申诉</button></p>
  </form>`;
}

export function appealList(appeals: Appeal[]): Markup {
  // The `sv` locale writes dates as year-month-day, such as 2024-03-09, in the time zone of the
  // process.
  const entries = appeals.map(
    ({ subject, reason, created }) =>
      html`<h2>${subject || '其他'}</h2>
        <p>已提交 · ${new Date(created).toLocaleDateString('sv')}</p>
        <p class="written">${reason}</p>`,
  );
  return html`<h1>我的申诉</h1>
    ${entries.length > 0 ? join(entries) : html`<p class="empty">暂无申诉记录</p>`}
    <p class="block"><a href="/appeal">提交申诉</a></p>`;
}
