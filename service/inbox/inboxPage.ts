/*
 * Turns the key in the visited address into an upload page, or into an outcome page when the
 * collection refuses. The lookup runs before anything is shown, so a refusal thrown there can
 * still choose the status.
 */
import { resultCodes } from '@protocol';
import { dropArea, dropPage } from '../deliveries';
import { html } from '../site/html';
import { Refusal } from '../refusal';
import { avatar } from '../site/avatar';
import { showOutcome, showPage } from '../site/layout';
import type { Visit } from '../site/visit';
import { requireCollection, type Collection } from './collection';

const inboxStyle = `
.brand + main { max-width: 560px }
.deadline { margin-top: 4px; padding: 2px 10px; border-radius: 13px; background: #fff4e5;
  color: #9a5500; font-size: 13px }
.promise { margin-top: 16px; font-size: 13px; text-align: center }
`;

/** Where anyone hands in files. Of the folder it shows the name and nothing else. */
export function showInboxPage(visit: Visit): void {
  try {
    showForm(visit, requireCollection(visit.core, visit.key));
  } catch (error) {
    // Only refusals carry a message meant for the visitor; other errors go on to the caller.
    if (!(error instanceof Refusal)) throw error;
    // An inbox that is gone gives 404, and a refusal with another code gives 410.
    const status = error.code === resultCodes.inboxGone ? 404 : 410;
    const next = html`<p class="quiet">如需提交文件，请联系发起收集的人</p>`;
    showOutcome(visit, { status, mark: 'alert', text: error.message, next });
  }
}

function showForm(visit: Visit, { inbox, folder, owner }: Collection): void {
  // The deadline is in seconds, Date wants milliseconds. A deadline of 0 gives a valid moment in
  // 1970, which the template below leaves out.
  const moment = new Date(inbox.deadline * 1000).toISOString();
  const deadline = html`<p class="deadline">截止时间：<time datetime="${moment}"></time></p>`;
  const body = html`<div class="greeting">
      ${avatar(owner.nickname)}
      <p class="quiet">${owner.nickname} 正在收集文件</p>
      <h1>${folder.name}</h1>
      ${inbox.deadline ? deadline : ''}
    </div>
    ${dropArea(visit.url.pathname, true)}
    <p class="quiet promise">无需登录，你提交的文件只有收集者可以查看</p>`;
  showPage(visit, `${folder.name} - 收集文件`, body, {
    script: dropPage.script,
    style: dropPage.style + inboxStyle,
  });
}
