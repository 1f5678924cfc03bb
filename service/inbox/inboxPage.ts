import { resultCodes } from '@protocol';
import { html } from '../pages/html';
import { Refusal } from '../refusal';
import { showPage } from '../site/layout';
import type { Visit } from '../site/visit';
import { requireCollection, type Collection } from './collection';
import { inboxScript } from './pageScript';
import { inboxStyle } from './pageStyle';

export const LONGEST_SENDER = 32;

/** Where anyone hands in files. Of the folder it shows the name and nothing else. */
export function showInboxPage(visit: Visit): void {
  try {
    showForm(visit, requireCollection(visit.core, visit.key));
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    const notice = html`<div class="greeting narrow">
      <p class="mark" aria-hidden="true">!</p>
      <h1>${error.message}</h1>
      <p class="quiet">如需提交文件，请联系发起收集的人</p>
    </div>`;
    const status = error.code === resultCodes.inboxGone ? 404 : 410;
    showPage(visit, error.message, notice, { status });
  }
}

function showForm(visit: Visit, { inbox, folder, owner }: Collection): void {
  const moment = new Date(inbox.deadline * 1000).toISOString();
  const deadline = html`<p class="deadline">截止时间：<time datetime="${moment}"></time></p>`;
  const body = html`<div class="greeting">
      <p class="mark" aria-hidden="true">${[...owner.nickname][0] ?? ''}</p>
      <p class="quiet">${owner.nickname} 正在收集文件</p>
      <h1>${folder.name}</h1>
      ${inbox.deadline ? deadline : ''}
    </div>
    <label class="field">
      你的姓名
      <input id="sender" maxlength="${String(LONGEST_SENDER)}" placeholder="选填，方便对方辨认" />
    </label>
    <label class="drop">
      <input type="file" multiple aria-label="选择文件" />
      <svg viewBox="0 0 24 24" aria-hidden="true">
        <path d="M12 15V4M7.5 8.5 12 4l4.5 4.5M4 15v3a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2v-3" />
      </svg>
      <span class="button primary">选择文件</span>
      <span class="quiet drag-hint">或将文件拖到这里</span>
    </label>
    <ul class="sent" aria-label="我提交的文件" aria-live="polite"></ul>
    <p class="quiet promise">无需登录，你提交的文件只有收集者可以查看</p>
    <template>
      <li>
        <span class="name"></span><span class="state"></span>
        <button type="button" hidden>重试</button>
        <span class="meter"><i></i></span>
      </li>
    </template>`;
  showPage(visit, `${folder.name} - 收集文件`, body, { script: inboxScript, style: inboxStyle });
}
