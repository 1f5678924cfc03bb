/*
 * Renders the upload part of a page: an optional name field with its prompt, the drop zone, the
 * list of sent files and a template row. The script in `dropPage` finds these parts by class, id
 * and tag name, clones the template for each file and reads the target from `data-address`, so
 * script and style must follow when markup here is renamed.
 */
import { html, type Markup } from '../site/html';
import { dropScript } from './dropScript';
import { dropStyle } from './dropStyle';

/**
 * The field stops typing at this length, and the service cuts the name to it once more, because a
 * form can also be sent without the page.
 */
export const LONGEST_SENDER = 32;

/** What a page with a `dropArea` needs beside it. */
export const dropPage = { script: dropScript, style: dropStyle };

/** Takes chosen and dropped files, announces them at the address and shows how far they are. */
export function dropArea(address: string, asksForName: boolean): Markup {
  const nameField = html`<label class="field">
      你的姓名
      <input id="sender" maxlength="${String(LONGEST_SENDER)}" placeholder="选填，方便对方辨认" />
    </label>
    <p class="asking" role="status" hidden>
      <span>请先填写姓名，不填则显示为“匿名”</span>
      <button type="button" class="primary">开始上传</button>
    </p>`;
  return html`${asksForName ? nameField : ''}
    <label class="drop" data-address="${address}">
      <input type="file" multiple aria-label="选择文件" />
      <svg viewBox="0 0 24 24" aria-hidden="true">
        <path d="M12 15V4M7.5 8.5 12 4l4.5 4.5M4 15v3a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2v-3" />
      </svg>
      <span class="button primary">选择文件</span>
      <span class="quiet drag-hint">或将文件拖到这里</span>
    </label>
    <ul class="sent" aria-label="我提交的文件" aria-live="polite"></ul>
    <template>
      <li>
        <span class="name"></span><span class="state"></span>
        <button type="button" hidden>重试</button>
        <span class="meter"><i></i></span>
      </li>
    </template>`;
}
