/*
 * Serves the page on which a member sees the used space, ticks files or notes for the recycle bin,
 * and empties that bin in a second step. GET builds the list for the chosen tab, the meter and the
 * box about the bin. POST takes both forms of the page: it recycles what is ticked in one commit,
 * then clears the bin if asked, and leads back to GET, which reads the new state from the store.
 * The page for frozen accounts borrows the meter.
 */
import { sizeText } from '@base/sizeText';
import { AccountStatus } from '@protocol/accountStatus';
import { findFile } from '../commands/access';
import { KEPT_FOR } from '../notes/noteCommands';
import { decodeEntities } from '../notes/wordsOf';
import { noteIcon } from './clientLook';
import { html, type Markup } from './html';
import { fileRow, fileTable, tableRow } from './fileTable';
import { showPage } from './layout';
import { forDriveOwners, type Member } from './member';
import { sendOn, type Routes } from './visit';

/**
 * Holds for each tab. Whoever has more sees the following ones once some of these are deleted.
 */
const MOST_LISTED = 100;

/**
 * Who comes back finds their ticks again, at the same files. The browser itself would tick the same lines, where
 * others have moved up.
 */
const ONLY_TICKED = `
  const deleter = document.querySelector('#delete');
  const boxes = [...document.querySelectorAll('[type=checkbox]')];
  const ticked = () => boxes.filter((box) => box.checked).map((box) => box.value);
  const update = () => deleter && (deleter.disabled = ticked().length === 0);
  for (const box of boxes) box.checked = history.state?.includes(box.value);
  addEventListener('change', () => {
    history.replaceState(ticked(), '');
    update();
  });
  update();
`;

/**
 * The page on which a user frees space. Files and notes go to the recycle bin; clearing that is a step of its own.
 * Whose account is frozen has no other way to either.
 */
export const cleanUpRoutes: Routes = {
  'GET /disk/cleardir': forDriveOwners((visit, member) => {
    const { store, account } = member;
    const { searchParams } = visit.url;
    const wished = searchParams.get('order');
    // Any other word, or none, falls back to `largest`, so that the links, the form's address and
    // the query of the store only meet these three values.
    const order = wished === 'oldest' || wished === 'notes' ? wished : 'largest';
    const drive = store.spaces.driveOf(account.uin).id;
    const rows = order === 'notes' ? noteRows(member) : fileRows(member, drive, order);
    const tab = (name: string, text: string) =>
      html`<a href="?order=${name}" ${name === order ? 'aria-current' : ''}>${text}</a>`;
    const body = html`<h1>清理云盘</h1>
      <div class="block">${spaceMeter(member)}</div>
      <p>${stateLine(member)}</p>
      ${recycleBinBox(member, drive, searchParams.has('ask'))}
      <form class="block" method="post" action="?order=${order}">
        <div class="row apart">
          <nav class="row tabs">
            ${tab('largest', '最大的文件')} ${tab('oldest', '最早的文件')}
            ${tab('notes', '最大的笔记')}
          </nav>
          ${rows.length > 0 ? html`<button id="delete" class="primary">删除所选</button>` : ''}
        </div>
        ${rows.length > 0 || order !== 'notes' ? fileTable(rows) : html`<p class="empty">暂无笔记</p>`}
      </form>`;
    showPage(visit, '清理云盘', body, { script: ONLY_TICKED });
  }),

  'POST /disk/cleardir': forDriveOwners(async (visit, member) => {
    const { store, rights, caller } = member;
    await store.commits.run(() => {
      for (const key of visit.form.getAll('file')) {
        const file = findFile(member, 'remove', key);
        // A key that yields no file is passed over, and the other ticked ones still go.
        if (!file) continue;
        rights.record(caller, { action: 'deleted', item: file });
        store.recycleBin.putFile(file, rights.keepsDeletedFor(file));
      }
      for (const key of visit.form.getAll('note')) {
        const note = store.notes.byKey(caller.uin, key);
        // An unknown key gives undefined, which is not null, so it is skipped just like a note
        // whose `clear_time` is already set.
        if (note?.clear_time === null) store.notes.recycle(note, KEPT_FOR);
      }
      // The form with the ticks has no such field, and `Number(null)` makes 0 of that. The form of
      // the recycle bin sends the `latest` of the deleted notes that it was built with.
      store.notes.clearDeleted(caller.uin, Number(visit.form.get('clearNotes')));
    });
    // Only the confirming button sends `clear`. Its value is the bin's `latest` from when the page
    // was built, so the limit stays as it was then, even if more has been deleted meanwhile.
    if (visit.form.has('clear')) {
      const drive = store.spaces.driveOf(caller.uin).id;
      const until = Number(visit.form.get('clear'));
      await store.commits.inSlices(store.recycleBin.clearAll(drive, until));
      // Started after the clearing but not awaited: the answer goes out without waiting for it.
      store.commits.begin(store.recycleBin.free(drive));
    }
    // The query keeps the chosen tab open. The recycle bin's form posts without a query, which
    // ends the asking and leads back to the largest files.
    sendOn(visit, visit.url.pathname + visit.url.search);
  }),
};

const tick = (what: 'file' | 'note', key: string) => ({
  tick: html`<input type="checkbox" name="${what}" value="${key}" autocomplete="off" />`,
});

function fileRows({ store }: Member, drive: number, order: 'largest' | 'oldest'): Markup[] {
  const files = store.files.first(drive, order, MOST_LISTED);
  return files.map((file) => fileRow(file, tick('file', file.key)));
}

/**
 * `||` also catches a title that is empty after decoding. `size` is filled from `bytes` because
 * `tableRow` reads it under that name.
 */
function noteRows({ store, account }: Member): Markup[] {
  return store.notes.largest(account.uin, MOST_LISTED).map((note) => {
    const name = decodeEntities(note.title) || '无标题笔记';
    return tableRow(noteIcon, { ...note, name, size: note.bytes }, tick('note', note.key));
  });
}

/**
 * With 3 GB used of 4 GB the bar is 75% wide. From the total on it stays at 100, which also keeps
 * a total of 0 from being divided by. At exactly the total the bar looks `over`, but the text
 * names no excess.
 */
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

/**
 * The status is asked first, and only an account in neither state is judged by its bytes. At
 * exactly 0 bytes over, the space already counts as full.
 */
function stateLine({ store, account }: Member): string {
  const { user_status: status, left_cleaning_days: days } = store.accountStates.of(account.uin);
  if (status === AccountStatus.frozen) return '账号已被冻结，清理至可用空间内即可解冻。';
  if (status === AccountStatus.cleanup)
    return `请在${days}天内清理至可用空间内，否则账号将被冻结。`;
  return store.accountStates.bytesOver(account.uin) < 0 ? '账号状态正常。' : '存储空间已满。';
}

function recycleBinBox(
  { store, account }: Member,
  drive: number,
  isAsking: boolean,
): Markup | string {
  const bytes = store.recycleBin.countBytes(drive);
  const notes = store.notes.deletedOnes(account.uin);
  // A bin that holds only empty files gives no box, as clearing it would free nothing.
  if (bytes + notes.bytes === 0) return '';
  // Tells whether there are files at all, which the bytes can't: empty files beside 5 MB of
  // deleted notes are named as well, since they would be deleted with them.
  const latest = store.recycleBin.latest(drive);
  // Empty ones go, too.
  const what = [latest > 0 && '回收站中的文件', notes.bytes > 0 && '“最近删除”中的笔记']
    .filter(Boolean)
    .join('和');
  if (!isAsking) {
    return html`<div class="box block row apart">
      ${what}仍占用 ${sizeText(bytes + notes.bytes)}，清空后才会释放。
      <a class="button" href="?ask">清空回收站</a>
    </div>`;
  }
  return html`<form class="box block row apart" method="post" action="/disk/cleardir">
    ${what}将全部被彻底删除，无法找回。
    <span class="row">
      <a class="button" href="/disk/cleardir">取消</a>
      <input type="hidden" name="clearNotes" value="${String(notes.latest)}" />
      <button class="danger" name="clear" value="${String(latest)}">彻底删除</button>
    </span>
  </form>`;
}
