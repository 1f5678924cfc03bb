/*
 * Decides which actions a note offers in its present state, and carries out the one chosen.
 * Entries hold only the name of a method, which `runEntry` looks up in `actions`; the work itself
 * is dispatched to the `zvnote` store, after a question where something is to be deleted.
 */
import { emitter } from '@core/emitter';
import { here } from '@core/place';
import { store } from '@core/store';
import { awaitsPicture, type OwnNote } from '@features/notes';
import {
  inSameEvent,
  oneAtATime,
  openDialog,
  showWhile,
  zvConfirm,
  zvToast,
  type MenuEntry,
} from '@shared/ui';
import ZvNoteMoveGroup from './ZvNoteMoveGroup.vue';

/**
 * The keys are the names that entries may use as `method`, so a new action has to be added here
 * before an entry can refer to it.
 */
const actions = { share, modifyGroup, remove, revert, removePermently };

type NoteEntry = MenuEntry<keyof typeof actions>;

const shareEntry: NoteEntry = { name: '分享', icon: 'share', method: 'share' };
const groupEntry: NoteEntry = { name: '更改分组', method: 'modifyGroup' };
const removeEntry: NoteEntry = { name: '删除', icon: 'trash', method: 'remove' };
const deletedNoteMenuItems: NoteEntry[] = [
  { name: '还原', icon: 'undo', method: 'revert' },
  { name: '永久删除', icon: 'trash', method: 'removePermently' },
];

export function toolbarEntries(note: OwnNote | null): NoteEntry[] {
  return note?.hasDeleted() ? deletedNoteMenuItems : [shareEntry, removeEntry];
}

/**
 * A blank draft can only be removed, as sharing and regrouping would refuse it. The group entry is
 * copied to add `split`, which leaves the shared object unchanged.
 */
export function menuEntries(note: OwnNote): NoteEntry[] {
  if (note.hasDeleted()) return deletedNoteMenuItems;
  if (isBlankDraft(note)) return [removeEntry];
  return [shareEntry, { ...groupEntry, split: true }, removeEntry];
}

/**
 * `method` must be a key of `actions`; the cast hides any other name from the type check.
 */
export function runEntry(method: string, note: OwnNote): void {
  void actions[method as keyof typeof actions](note);
}

export function modifyGroup(note: OwnNote): void {
  if (isBlankDraft(note)) zvToast.error('空笔记不支持更改分组，请写完笔记后更改哦~');
  else void askForGroup(note);
}

/** Only a note that the service knows can change its group, so a new one is saved first. */
const askForGroup = oneAtATime(async (note: OwnNote) => {
  if (!note.isStored) await inSameEvent(save(note));
  // Asked again after saving: if the note still isn't stored, no dialog opens.
  if (note.isStored) openDialog(ZvNoteMoveGroup, (onClose) => ({ curNoteNode: note, onClose }));
});

async function share(note: OwnNote): Promise<void> {
  if (isBlankDraft(note)) return zvToast.error('空笔记不支持分享');
  // Read before the wait, so the event carries the place where sharing began.
  const place = here();
  if (await save(note)) {
    emitter.emit('operator:action', 'share', [note] as never, place);
  }
}

function save(note: OwnNote): Promise<boolean> {
  return showWhile(store.dispatch('zvnote/saveNote', note));
}

/**
 * Only a stored note can be found again after deletion, so a draft gets no such hint, and pictures
 * not yet uploaded are named as an exception.
 */
function remove(note: OwnNote): void {
  const exception = awaitsPicture(note) ? '，未上传的图片除外' : '';
  zvConfirm.info({
    title: '删除笔记',
    msg: '确定要删除这个笔记吗？',
    item: note.getName(),
    desc: note.isStored ? `已删除的笔记可以在"最近删除"找回${exception}` : '',
    ok: () => store.dispatch('zvnote/removeNote', note),
  });
}

function revert(note: OwnNote): Promise<void> {
  return store.dispatch('zvnote/revertNote', note);
}

function removePermently(note: OwnNote): void {
  zvConfirm.alert({
    title: '永久删除笔记',
    msg: '确定要永久删除这个笔记吗？',
    item: note.getName(),
    desc: '笔记将被彻底删除，无法恢复',
    ok: () => store.dispatch('zvnote/removeNotePermently', note),
  });
}

/**
 * A stored note that has been emptied is no draft, and keeps all its actions.
 */
function isBlankDraft(note: OwnNote): boolean {
  return !note.isStored && note.isBlank;
}
