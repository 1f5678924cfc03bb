import Quill, { Delta } from 'quill';
import { ref, shallowRef, watch } from 'vue';
import { store } from '@core/store';
import { isEditable, type OwnNote } from '@features/notes';
import { takePicture } from '@features/notes/pictures';
import { addressOf, isPreview, refusals } from '@features/notes/previewAddresses';
import {
  outputWriter,
  preprocessInputHtml,
  replacePreviews,
  titleAndSummary,
  UNNAMED,
} from '@features/notes/storedForm';
import { readPieces } from '@kit/pops/readPieces';
import { mayTakeKeyboard, zvToast } from '@shared/ui';
import { keptPlace } from '../keptPlace';
import { createQuill } from './createQuill';
import { append, empty, enable, endReading } from './replaced';
import { PictureLine, PictureWithin, settlePictures, tellReasons } from './pictureBlots';
import { MARK_COLOUR, type Formats } from './tools';

/** The editor drops the last line of what it reads, when that is a plain one. */
const LAST_LINE = '<p><br></p>';

/** The rich-text editor. It writes to the note that it was loaded from, and only the user's changes. */
export class RichEditor {
  /** Those of the selection. */
  readonly formats = shallowRef<Formats>({});
  private readonly quill: Quill;
  private readonly storedForm: () => string;
  private readonly isPenTaken = ref(false);
  private note: OwnNote | null = null;
  /** The note's content as the editor knows it: any other has come from elsewhere. */
  private content = '';
  /** Its text is still coming, piece by piece. */
  private isReading = false;
  private stopReading = () => {};
  private shown = () => {};

  constructor(element: HTMLElement) {
    this.quill = createQuill(element, {
      take: takePicture,
      insert: (pictures, range) => this.insertPictures(pictures, range),
      miss: () => zvToast.warn('有图片无法随文字一起粘贴，请在原处单独复制图片后再粘贴'),
      refuse: () => zvToast.warn('笔记只支持 PNG、JPEG、GIF、WebP、BMP 和 AVIF 图片'),
    });
    this.storedForm = outputWriter(this.quill.root);
    this.quill.on('text-change', () => this.write());
    this.quill.on('editor-change', () => queueMicrotask(() => this.readFormats()));
    watch(refusals, () => tellReasons(this.quill.root), { flush: 'post' });
    this.quill.root.addEventListener('mouseup', () => setTimeout(() => this.markPen()));
  }

  get isMarking(): boolean {
    return this.isPenTaken.value || this.formats.value.background === MARK_COLOUR;
  }

  /** `shown` is called once all of the note is there. */
  show(note: OwnNote | null, shown = this.shown): void {
    const isOther = note !== this.note;
    // A newer text would take the word away that an input method is about to hand over.
    if (!isOther && this.quill.composition.isComposing) return this.showOnceComposed();
    this.shown = shown;
    if (isOther || (note && !this.holds(note.getContent()))) this.load(note);
    else if (!this.isReading) this.settle(false);
  }

  private settle(isOther: boolean): void {
    const { note, quill } = this;
    this.takeRights();
    const isEmpty = quill.getLength() === 1;
    const isInvited = isOther && quill.isEnabled() && isEmpty;
    if (isInvited && mayTakeKeyboard(quill.root)) quill.setSelection(0);
    if (note) this.shown();
  }

  private takeRights(): void {
    const { note, quill } = this;
    const canEdit = note !== null && isEditable(note) && !note.isCut;
    if (canEdit !== quill.isEnabled()) enable(quill, canEdit);
  }

  /** Each on a line of its own; one undoing takes them all back. */
  insertPictures(pictures: File[], { index } = this.quill.getSelection(true)): void {
    const { quill } = this;
    if (!quill.isEnabled()) return;
    quill.history.cutoff();
    const { blotName } = quill.getFormat(index).table ? PictureWithin : PictureLine;
    let place = index;
    for (const picture of pictures) {
      const length = quill.getLength();
      quill.insertEmbed(place, blotName, takePicture(picture), 'user');
      place += quill.getLength() - length;
    }
    quill.history.cutoff();
    quill.setSelection(place, 'user');
  }

  /** Whatever else was chosen is refused. */
  takeFiles(files: File[]): void {
    this.quill.uploader.upload(this.quill.getSelection(true), files);
  }

  format(name: string, value: unknown): void {
    this.quill.focus();
    this.quill.format(name, value, 'user');
    this.readFormats();
  }

  clearFormats(): void {
    const { index, length } = this.quill.getSelection(true);
    if (length > 0) this.quill.removeFormat(index, length, 'user');
    else for (const name of Object.keys(this.formats.value)) this.format(name, false);
  }

  /** Without a selection the pen stays in hand, and marks what is selected next. */
  toggleMark(): void {
    const wasMarking = this.isMarking;
    this.isPenTaken.value = !wasMarking && this.quill.getSelection(true).length === 0;
    this.format('background', !wasMarking && MARK_COLOUR);
  }

  private markPen(): void {
    const hasSelected = this.isPenTaken.value && this.quill.getSelection()?.length;
    if (hasSelected) this.format('background', MARK_COLOUR);
  }

  /** Whether the editor has that content, once the pictures that have arrived are in their places. */
  private holds(content: string): boolean {
    if (this.content === content) return true;
    this.content = replacePreviews(this.content, addressOf);
    for (const damaged of settlePictures(this.quill.root)) {
      const blot = Quill.find(damaged, true);
      const place = blot instanceof Quill ? 0 : this.quill.getIndex(blot!);
      this.quill.updateContents(new Delta().retain(place).delete(1), 'api');
    }
    return this.content === content;
  }

  private load(note: OwnNote | null): void {
    const { quill } = this;
    const isOther = note !== this.note;
    if (isOther && !this.isReading) this.endWriting();
    const cursor = quill.hasFocus() ? quill.getSelection() : null;
    const before = cursor ? this.text() : '';
    const { scrollTop } = quill.root;
    this.stopReading();
    this.isReading = true;
    this.note = note;
    this.content = note?.getContent() ?? '';
    empty(quill);
    // What is typed between two pieces would not be written.
    quill.container.inert = !cursor;
    const begin = (isWhole: boolean) => {
      if (note) note.isCut = !isWhole;
      // Later, the browser would lay out all lines anew for it.
      this.takeRights();
    };
    const take = function* (piece: string) {
      const html = preprocessInputHtml(piece, isPreview) + LAST_LINE;
      yield;
      const contents = quill.clipboard.convert({ html });
      yield;
      yield* append(quill, contents);
    };
    const end = () => {
      quill.container.inert = false;
      // Behind a table there has to be a line to go on in.
      endReading(quill, this.content.endsWith('</table>'));
      quill.history.clear();
      if (cursor) quill.setSelection(keptPlace(before, this.text(), cursor.index), 'silent');
      quill.root.scrollTop = isOther ? 0 : scrollTop;
      this.isPenTaken.value = false;
      this.formats.value = {};
      this.isReading = false;
      // So the first key has only its own line to write.
      requestIdleCallback(() => this.storedForm());
      this.settle(isOther);
    };
    // Who is writing goes on at once.
    this.stopReading = readPieces(
      this.content,
      { begin, take, end },
      cursor ? Infinity : undefined,
    );
  }

  /** With a sign for each picture, so that its places are those of the editor. */
  private text(): string {
    const { ops } = this.quill.getContents();
    return ops.map(({ insert }) => (typeof insert === 'string' ? insert : '\0')).join('');
  }

  /** What an input method has not handed over yet belongs to the note that is left. */
  private endWriting(): void {
    this.quill.root.blur();
    this.quill.scroll.batchEnd();
    this.quill.update();
    // Another field may have the cursor by now, and would take no more keys without it.
    if (this.quill.getSelection()) this.quill.setSelection(null, 'silent');
  }

  private showOnceComposed(): void {
    const { root } = this.quill;
    root.addEventListener('compositionend', () => setTimeout(() => this.show(this.note)), {
      once: true,
    });
  }

  private write(): void {
    const { note, quill } = this;
    if (!note || this.isReading || !isEditable(note) || note.isCut) return;
    const { title, summary } = titleAndSummary(this.lineTexts());
    const hasPicture = quill.root.querySelector('img') !== null;
    const before = this.content;
    this.content = this.storedForm();
    store.commitIfLoaded('zvnote/edit', {
      note,
      content: this.content,
      before,
      name: title || (hasPicture ? '图片笔记' : UNNAMED),
      summary,
      thumbUrl: quill.root.querySelector('img[src^="http"]')?.getAttribute('src') ?? '',
      isEmpty: !title && !hasPicture,
    });
  }

  private *lineTexts(): Iterable<string> {
    for (const block of this.quill.root.children) {
      const lines = block.querySelectorAll('li, td, .ql-code-block');
      for (const line of lines.length > 0 ? lines : [block]) yield line.textContent;
    }
  }

  private readFormats(): void {
    const range = this.quill.selection.lastRange;
    if (range) this.formats.value = this.quill.getFormat(range);
  }
}
