/*
 * Joins one rich text editor to whatever hosts the page, a native client or a parent window. The
 * host steers it through `hostCalls`, while the user's actions arrive as editor events, and both
 * ways meet in the same functions for saving and inserting pictures. `InitNoteView` has to make
 * the editor first; `CallJS_ShowNote` is the call that waits for it by itself. `shownId` decides
 * whether a request still concerns the shown note, and `shownNotes` whether a picture that took
 * its time may still come in.
 */
import { SquareCheck } from 'lucide-vue-next';
import { Brenn } from './brenn';
import { isFull } from './changeTracking';
import { HtmlToSafe, installCheckboxes, installCleanUp } from './filters';
import {
  askNativeHost,
  askOuterWindow,
  askParent,
  hasNativeHost,
  transferContent,
  transferPicture,
  type SavedContent,
} from './hosts';
import { createNoteEditor, type NoteEditor } from './noteEditor';
import { pictureMarkup, uploadPicture } from './pictures';
import { SaveButton, SaveState } from './saveButton';

const NOTE_TYPE_ARTICLE = 1;
const NOTE_TYPE_HTMLTEXT = 2;
const MAX_CONTENTLENGTH = 204_800;
/**
 * Nothing is saved under this id. It differs from the empty id, which belongs to a note that has
 * no id yet but can be saved.
 */
const NONE_SHOWN = '0';
const NEXT_TRY = 1000;
const TOOLBAR_HEIGHT = 45;

let editor: NoteEditor | undefined;
let saveButton: SaveButton;
let shownId = NONE_SHOWN;
/** Counts the notes that were put into the editor. */
let shownNotes = 0;
/**
 * At most one retry is pending, since each call to show a note clears the one before.
 */
let delayedShow: ReturnType<typeof setTimeout> | undefined;
/** Of the picture that is loaded before it comes into the note. */
let current_upload_img_src = '';

/** The calls by which the host works with this page. */
export const hostCalls = {
  CallJS_ShowNote,
  CallJS_GetNoteContent,
  CallJS_ZyvoInsertImage,
  CallJS_WebZyvoInsertImage,
  CallJS_UpdateImageUrl,

  // An answer about a note that was left in the meantime must not change the button of the present
  // one.
  CallJS_ChangeSaveState(noteId: string, state: SaveState): void {
    if (noteId === shownId) saveButton.show(state);
  },
  CallJS_CancelUploadPic(): void {
    document.getElementById('zyvo_note_edit_pic_upload_iframe')?.remove();
  },
  CallJS_ResizeExitorArea(height: number): void {
    // The host gives the height of the whole editor: 400 leaves 355 pixels for the text below the
    // toolbar.
    const area = editor!.editor.querySelector<HTMLElement>('.editor-area')!;
    Object.assign(area.style, { flex: 'none', height: `${height - TOOLBAR_HEIGHT}px` });
  },
  CallJS_NoteEcho(value: unknown): void {
    askNativeHost('CallZyvoClient_EchoFromJS', value);
  },
  // The content is handed over only for the shown note; for another the host gets its `cacheKey`
  // back as a failure.
  CallJS_SaveCacheFromZyvo(noteId: string, cacheKey: string): void {
    if (noteId === shownId) transferContent(CallJS_GetNoteContent(), cacheKey);
    else askNativeHost('CallZyvoClient_SaveCacheFail', cacheKey);
  },
  CallJS_SaveFromZyvo(noteId: string, isAuto: boolean): void {
    if (noteId === shownId) save(isAuto);
  },
};

/** Makes the editor on the page's element of that id, and tells the host. */
export function InitNoteView(id: string): void {
  // These callbacks read `editor` when a button is pressed, so they can be registered before it is
  // assigned below.
  Brenn.editor.add('save', () => editor!.eventMgr.raise('button_save'));
  Brenn.editor.add('checkbox', () => editor!.eventMgr.raise('button_checkbox'), SquareCheck);
  Brenn.editor.lang({ checkbox: '插入复选框', justify: '对齐调整' });
  editor = createNoteEditor({
    id,
    buttons:
      'bold italic underline font size color insertunorderedlist insertorderedlist justify indent outdent checkbox uploadimage'.split(
        ' ',
      ),
    rightButtons: ['save'],
    max_content: MAX_CONTENTLENGTH,
  });
  const { eventMgr, toolbar } = editor;
  eventMgr.on('button_save', ([isAuto]) => save(isAuto));
  eventMgr.on('button_insert', choosePicture);
  eventMgr.on('onchange', ([isWithinLimit]) => tellChange(isWithinLimit));
  eventMgr.on('paste_base64', ([picture]) => takePastedPicture(picture));
  installCheckboxes(editor);
  installCleanUp(editor);
  eventMgr.on('onAfterPaste', refuseTooLongPaste);
  saveButton = new SaveButton(toolbar.querySelector<HTMLButtonElement>('.editor-ico-save')!);
  // Code elsewhere on the page can hand over a picture by this event, with the file as its
  // `detail`.
  document.body.addEventListener('uploadPic', (event) => {
    void insertUploaded((event as CustomEvent<File>).detail);
  });
  // This comes last, so that the parent hears of the editor only when its handlers and the save
  // button are in place.
  askParent('call_editor_inited');
}

/** The last call wins while the editor is not there yet. */
function CallJS_ShowNote(id: string, type: number, html: string): 'delay' | 'done!' {
  clearTimeout(delayedShow);
  if (!editor) {
    delayedShow = setTimeout(() => CallJS_ShowNote(id, type, html), NEXT_TRY);
    return 'delay';
  }
  // This has to be read before `shownId` changes. Going from the empty id to `n7` means that the
  // same note got its id; going from `0` to `n7` doesn't.
  const hasNewId = shownId === '' && id !== '';
  const isArticle = type === NOTE_TYPE_ARTICLE;
  shownId = id;
  document.getElementById('note_viewer')!.hidden = isArticle;
  // Saved as rich text, a note of another kind would be spoilt.
  const isRichText = type === NOTE_TYPE_HTMLTEXT;
  // `save` reads this same property, so it both keeps the user from typing and keeps the note from
  // being saved.
  editor.doc.body.contentEditable = String(isRichText);
  editor.toolbar.inert = !isRichText;
  if (isArticle) {
    // The count goes up for an article too, so a picture still on its way for the last note is
    // dropped.
    shownNotes += 1;
    editor.setHtml('');
    return 'done!';
  }
  saveButton.show(SaveState.STATE_NORMAL);
  // The user may be writing in a note that has just got its id: the text and the caret stay.
  if (!hasNewId || html !== editor.getJsonContent().content) {
    shownNotes += 1;
    editor.setHtml(!id && /^(<br>)?$/.test(html) ? '<div/>' : HtmlToSafe(html));
  }
  // This has to follow `show`, which enables the button. The next change enables it again through
  // `tellChange`.
  if (!html) saveButton.setEnabled(false);
  return 'done!';
}

/**
 * `session_id` stands last, so the shown id wins over any that the editor's content might bring.
 */
function CallJS_GetNoteContent(): SavedContent {
  return { ...editor!.getJsonContent(), session_id: shownId };
}

function save(isAuto?: boolean): void {
  const { body } = editor!.doc;
  // White space alone counts as empty, but a single picture is enough to make a note worth saving.
  const isEmpty = !body.textContent.trim() && !body.querySelector('img');
  if (shownId === NONE_SHOWN || isEmpty || !body.isContentEditable) return;
  const content = CallJS_GetNoteContent();
  // A parent window gets the content within the one message. A native client gets it beforehand by
  // `transferContent`, and `SaveNote` then names only the id, so these two calls must keep their
  // order.
  if (!hasNativeHost('CallZyvoClient_SaveNote')) {
    askParent('call_save_note', shownId, content, isAuto);
    return;
  }
  transferContent(content);
  askNativeHost('CallZyvoClient_SaveNote', shownId, '', String(isAuto ?? false));
}

/**
 * `CallJS_ZyvoInsertImage` raises `onchange` without arguments, and the default makes that a
 * change within the limit.
 */
function tellChange(isWithinLimit = true): void {
  saveButton.show(SaveState.STATE_NORMAL);
  // If the native host takes the call, the parent hears nothing. Otherwise it gets either the
  // change or the warning, not both.
  if (askNativeHost('CallZyvoClient_OnDocumentChange', shownId, 'NO_IME')) return;
  if (isWithinLimit) askParent('call_note_content_change', shownId);
  else askParent('call_note_show_tip', 'warn', '笔记内容字数超限，请另新建笔记');
}

/** Cutting the text to its limit would take what stands behind the pasted piece. */
function refuseTooLongPaste(): void {
  if (!isFull(editor!)) return;
  // Undo takes back the paste as a whole. The host is then told by hand, with `false`, so that a
  // parent window can show the warning.
  editor!.run('undo');
  tellChange(false);
}

function CallJS_ZyvoInsertImage(...picture: Parameters<typeof pictureMarkup>): void {
  editor!.insertHtml(pictureMarkup(...picture));
  editor!.eventMgr.raise('onchange');
}

/**
 * The picture is loaded here only to learn when it is ready; what enters the note is fresh markup
 * with the same address. The mask is closed even if another note is shown by then, but the picture
 * is inserted only into the note it was meant for.
 */
function CallJS_WebZyvoInsertImage({ url }: { url: string }): void {
  const note = shownNotes;
  const picture = new Image();
  current_upload_img_src = url;
  picture.className = 'zvimage';
  picture.onload = () => {
    askOuterWindow('call_close_note_pic_upload_mask');
    current_upload_img_src = '';
    if (note === shownNotes) CallJS_ZyvoInsertImage(url);
  };
  picture.src = url;
}

/** Without a new address the pictures go. */
function CallJS_UpdateImageUrl(oldAddress?: string, newAddress?: string): void {
  // Without an old address, the picture that is still loading is meant. Its address is forgotten
  // at once, so it serves one such call.
  const address = oldAddress || current_upload_img_src;
  if (!oldAddress) current_upload_img_src = '';
  // `querySelectorAll` gives a fixed list, so removing pictures on the way skips none.
  for (const picture of editor!.doc.querySelectorAll('img')) {
    // The attribute is compared as it was written; the `src` property would give the resolved
    // address, which can differ from it.
    if (picture.getAttribute('src') !== address) continue;
    if (newAddress) picture.src = newAddress;
    else picture.remove();
  }
}

function choosePicture(): void {
  const content = JSON.stringify(CallJS_GetNoteContent());
  if (askNativeHost('CallZyvoClient_InsertImage', content)) return;
  // The field stays in the page after use, even when the user cancels, so the last one is removed
  // before a new one comes.
  document.getElementById('_ef')?.remove();
  const field = document.createElement('input');
  Object.assign(field, { id: '_ef', type: 'file', accept: 'image/*', hidden: true });
  field.addEventListener('change', () => void insertUploaded(field.files![0]!));
  document.body.append(field);
  field.click();
}

function takePastedPicture(dataAddress: string): void {
  transferContent(CallJS_GetNoteContent());
  // Of `data:image/png;base64,AAAA` this leaves `AAAA`. The native client gets the note's content
  // first and then these characters.
  const base64 = dataAddress.slice(dataAddress.indexOf(',') + 1);
  if (transferPicture(shownId, base64)) return;
  // Where no native client took the picture, `fetch` turns the data address back into bytes, and
  // it is uploaded like a chosen file.
  void fetch(dataAddress)
    .then((answer) => answer.blob())
    .then((picture) => insertUploaded(new File([picture], 'picture', { type: picture.type })));
}

/** A picture that arrives after its note was left stays out of the next one. */
async function insertUploaded(file: File): Promise<void> {
  // The count is taken before the upload starts. If it is 3 here and 4 afterwards, another note
  // was put in, and the address is dropped.
  const note = shownNotes;
  const address = await uploadPicture(file);
  if (address && note === shownNotes) CallJS_ZyvoInsertImage(address);
}
