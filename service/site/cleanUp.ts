import { sizeText } from '@base/sizeText';
import { AccountStatus } from '@protocol/accountStatus';
import { findFile } from '../commands/access';
import { html, type Markup } from './html';
import { fileRow, fileTable } from './fileTable';
import { showPage } from './layout';
import { forDriveOwners, type Member } from './member';
import { sendOn, type Routes } from './visit';

const MOST_LISTED = 100;

/**
 * Who comes back finds their ticks again, at the same files. The browser itself would tick the same lines, where
 * others have moved up.
 */
const ONLY_TICKED = `
  const deleter = document.querySelector('#delete');
  const boxes = [...document.querySelectorAll('[name=file]')];
  const ticked = () => boxes.filter((box) => box.checked).map((box) => box.value);
  const update = () => deleter && (deleter.disabled = ticked().length === 0);
  for (const box of boxes) box.checked = history.state?.includes(box.value);
  addEventListener('change', () => {
    history.replaceState(ticked(), '');
    update();
  });
  update();
`;

/** The page on which a user frees space. Files go to the recycle bin; clearing that is a step of its own. */
export const cleanUpRoutes: Routes = {
  'GET /disk/cleardir': forDriveOwners((visit, member) => {
    const { store, account } = member;
    const { searchParams } = visit.url;
    const order = searchParams.get('order') === 'oldest' ? 'oldest' : 'largest';
    const drive = store.spaces.driveOf(account.uin).id;
    const rows = store.files.first(drive, order, MOST_LISTED).map((file) =>
      fileRow(file, {
        tick: html`<input type="checkbox" name="file" value="${file.key}" autocomplete="off" />`,
      }),
    );
    const tab = (name: string, text: string) =>
      html`<a href="?order=${name}" ${name === order ? 'aria-current' : ''}>${text}</a>`;
    const body = html`<h1>清理云盘</h1>
      <div class="block">${spaceMeter(member)}</div>
      <p>${stateLine(member)}</p>
      ${recycleBinBox(member, drive, searchParams.has('ask'))}
      <form class="block" method="post" action="?order=${order}">
        <div class="row apart">
          <nav class="row tabs">${tab('largest', '最大的文件')} ${tab('oldest', '最早的文件')}</nav>
          ${rows.length > 0 ? html`<button id="delete" class="primary">删除所选</button>` : ''}
        </div>
        ${fileTable(rows)}
      </form>`;
    showPage(visit, '清理云盘', body, { script: ONLY_TICKED });
  }),

  'POST /disk/cleardir': forDriveOwners(async (visit, member) => {
    const { store, rights, caller } = member;
    await store.commits.run(() => {
      for (const key of visit.form.getAll('file')) {
        const file = findFile(member, 'remove', key);
        if (!file) continue;
        rights.record(caller, { action: 'deleted', item: file });
        store.recycleBin.putFile(file, rights.keepsDeletedFor(file));
      }
    });
    if (visit.form.has('clear')) {
      const drive = store.spaces.driveOf(caller.uin).id;
      const until = Number(visit.form.get('clear')) || undefined;
      await store.commits.inSlices(store.recycleBin.clearAll(drive, until));
      store.commits.begin(store.recycleBin.free(drive));
    }
    sendOn(visit, visit.url.pathname + visit.url.search);
  }),
};

export function spaceMeter({ store, account }: Member): Markup {
  const used = store.spaces.usedBy(account.uin);
  const { total_space: total } = account;
  const percent = used >= total ? 100 : (used * 100) / total;
  const figures = `已用 ${sizeText(used)}/${sizeText(total)}`;
  return html`<p class="quiet">
      ${used > total ? `${figures}，超出 ${sizeText(used - total)}` : figures}
    </p>
    <div class="meter ${used >= total ? 'over' : ''}">
      <i style="width: ${String(percent)}%"></i>
    </div>`;
}

function stateLine({ store, account }: Member): string {
  const { user_status: status, left_cleaning_days: days } = store.accountStates.of(account.uin);
  if (status === AccountStatus.frozen) return '账号已被冻结，清理至可用空间内即可解冻。';
  if (status === AccountStatus.cleanup)
    return `请在${days}天内清理至可用空间内，否则账号将被冻结。`;
  return store.accountStates.bytesOver(account.uin) < 0 ? '账号状态正常。' : '存储空间已满。';
}

function recycleBinBox({ store }: Member, drive: number, isAsking: boolean): Markup | string {
  const bytes = store.recycleBin.countBytes(drive);
  if (bytes === 0) return '';
  if (!isAsking) {
    return html`<div class="box block row apart">
      回收站中的文件仍占用 ${sizeText(bytes)}，清空后才会释放。
      <a class="button" href="?ask">清空回收站</a>
    </div>`;
  }
  return html`<form class="box block row apart" method="post" action="/disk/cleardir">
    回收站中的全部文件将被彻底删除，无法找回。
    <span class="row">
      <a class="button" href="/disk/cleardir">取消</a>
      <button class="danger" name="clear" value="${String(store.recycleBin.latest(drive))}">
        彻底删除
      </button>
    </span>
  </form>`;
}
