import { html, join, type Markup } from '../pages/html';
import type { Appeal } from './appeals';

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

/** Without a referrer policy of its own the form would be sent with no origin, and be refused. */
export function appealForm(subject: string, file: string): Markup {
  return html`<meta name="referrer" content="same-origin" />
    <style>
      textarea {
        box-sizing: border-box;
        width: 100%;
        margin: 4px 0 16px;
        padding: 8px 12px;
        border: 1px solid #a0a7b4;
        border-radius: 8px;
        font: inherit;
        resize: vertical;
      }
      button {
        padding: 7px 24px;
        border: 0;
        border-radius: 8px;
        background: #245eeb;
        color: #fff;
        font: inherit;
        cursor: pointer;
      }
    </style>
    <h1>申诉</h1>
    <form method="post" action="/appeal">
      <h2>申诉对象</h2>
      <p>${subject || '其他'}</p>
      <input type="hidden" name="filename" value="${subject}" />
      <input type="hidden" name="file_id" value="${file}" />
      <h2><label for="reason">申诉理由</label></h2>
      <textarea
        id="reason"
        name="reason"
        rows="6"
        maxlength="${String(LONGEST_REASON)}"
        required
      ></textarea>
      <button>提交申诉</button>
    </form>`;
}

export function appealList(appeals: Appeal[]): Markup {
  const entries = appeals.map(
    ({ subject, reason, created }) =>
      html`<h2>${subject || '其他'}</h2>
        <p>已提交 · ${new Date(created).toLocaleString('zh-CN')}</p>
        <pre>${reason}</pre>`,
  );
  return html`<h1>我的申诉</h1>
    ${entries.length > 0 ? join(entries) : html`<p class="notice">暂无申诉记录</p>`}
    <p class="hint"><a href="/appeal">提交申诉</a></p>`;
}
