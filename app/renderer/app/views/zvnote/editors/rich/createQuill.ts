import Quill, { Delta, Parchment, type Op, type Range } from 'quill';
import Clipboard from 'quill/modules/clipboard';
import Uploader from 'quill/modules/uploader';
import { isPreview } from '@features/notes/previewAddresses';
import { translateNotepicUrl } from '@shared/base/urlTranslator';
import { takeOfficePictures } from './officePictures';
import { PictureLine, PictureWithin } from './pictureBlots';
import { clearCells, replaceInnerFunctions } from './replaced';
import { selectPictures } from './selectPictures';
import {
  beginsWithTable,
  CellBreak,
  endPictureLines,
  enterAmongCells,
  formatsOf,
  keepCellEnds,
  readCells,
  withinCell,
} from './tableCells';
import { FONT_SIZES } from './tools';

const UPLOADED_TYPES = ['png', 'jpeg', 'gif', 'webp', 'bmp', 'avif'].map((type) => `image/${type}`);
const DATA_PICTURE = /^data:(image\/\w+);base64,/i;

/** What becomes of pictures that are pasted or dropped. */
interface TakenPictures {
  /** Answers the address under which it may stand in the note. */
  take(picture: File): string;
  insert(pictures: File[], place: Range): void;
  /** Some of a text's could not come along. */
  miss(): void;
  /** Some files are no pictures that a note can show. */
  refuse(): void;
}

/** Pictures of the web stay as they are; those given as data are uploaded. */
class NoteClipboard extends Clipboard {
  /** `formats` are those of the place into which something is pasted. */
  override convert(
    given: { html?: string; text?: string },
    formats: Record<string, unknown> = {},
  ): Delta {
    const contents = super.convert(given, formats);
    return formats.table ? withinCell(contents, this.quill) : contents;
  }

  protected override normalizeHTML(page: Document): void {
    super.normalizeHTML(page);
    readFontColours(page);
    endPictureLines(page);
    readCells(page);
  }

  protected override convertHTML(html: string): Delta {
    // The editor doesn't know these elements, and would run their texts together.
    const known = html
      .replace(/<(\/?)th\b/gi, '<$1td')
      .replace(/<(\/?)(details|summary|aside)\b/gi, '<$1div');
    const { take } = this.options as Partial<TakenPictures>;
    return new Delta(super.convertHTML(known).ops.flatMap((op) => withKeptPicture(op, take!)));
  }

  override onCapturePaste(event: ClipboardEvent): void {
    const { clipboardData } = event;
    const html = clipboardData?.getData('text/html') ?? '';
    if (!html.includes('file:') || event.defaultPrevented || !this.quill.isEnabled()) {
      return super.onCapturePaste(event);
    }
    event.preventDefault();
    const { files } = clipboardData!;
    const range = this.quill.getSelection(true);
    const page = new DOMParser().parseFromString(html, 'text/html');
    if (files.length > 0 && showsPictureAlone(page))
      return this.quill.uploader.upload(range, files);
    const { take, miss } = this.options as Partial<TakenPictures>;
    if (!takeOfficePictures(page, clipboardData!.getData('text/rtf'), take!)) miss!();
    this.onPaste(range, {
      html: page.documentElement.outerHTML,
      text: clipboardData!.getData('text/plain'),
    });
  }

  override onPaste(range: Range, pasted: { text?: string; html?: string }): void {
    const { quill } = this;
    const { index } = range;
    const formats = quill.getFormat(index);
    const length = clearCells(range, quill) ? 0 : range.length;
    const contents = this.convert(pasted, formats);
    const change = new Delta().retain(index).delete(length);
    const [, charactersBefore] = quill.getLine(index);
    // They would end up in the first cell.
    if (charactersBefore > 0 && beginsWithTable(contents)) {
      change.insert('\n', formatsOf(Parchment.Scope.BLOCK, formats, quill));
    }
    const rest = quill.getLength() - index - length;
    quill.updateContents(change.concat(contents), 'user');
    // Not by the length of what was pasted: the editor ends a line before a picture by itself.
    quill.setSelection(quill.getLength() - rest, 'silent');
    quill.scrollSelectionIntoView();
  }
}

/** The editor knows colours as styles alone. */
function readFontColours(page: Document): void {
  for (const font of page.querySelectorAll<HTMLElement>('font[color]')) {
    font.style.color ||= font.getAttribute('color')!;
  }
}

class NoteUploader extends Uploader {
  override upload(place: Range, files: FileList | File[]): void {
    const isRefused = [...files].some(({ type }) => !UPLOADED_TYPES.includes(type));
    if (isRefused && this.quill.isEnabled()) (this.options as Partial<TakenPictures>).refuse!();
    super.upload(place, files);
  }
}

const fontSize = new Parchment.StyleAttributor('size', 'font-size', {
  scope: Parchment.Scope.INLINE,
  whitelist: FONT_SIZES,
});
Quill.register(
  {
    'formats/size': fontSize,
    'formats/cell-break': CellBreak,
    'formats/image': PictureWithin,
    'formats/picture': PictureLine,
    'modules/clipboard': NoteClipboard,
    'modules/uploader': NoteUploader,
  },
  true,
);

export function createQuill(element: HTMLElement, pictures: TakenPictures): Quill {
  const quill = new Quill(element, {
    modules: {
      history: { delay: 2000, maxStack: 10, userOnly: true },
      uploader: {
        mimetypes: UPLOADED_TYPES,
        handler: (place: Range, files: File[]) => pictures.insert(files, place),
        refuse: pictures.refuse,
      },
      clipboard: { take: pictures.take, miss: pictures.miss },
      keyboard: {
        bindings: {
          'table enter': null,
          'table delete': null,
          'cell enter': enterAmongCells,
          'cell end': keepCellEnds('Delete'),
          'cell start': keepCellEnds('Backspace'),
        },
      },
    },
  });
  replaceInnerFunctions(quill);
  selectPictures(quill);
  leadBack(quill);
  quill.keyboard.addBinding({ key: ['s', 'S'], shortKey: true, shiftKey: true }, () => {
    quill.format('strike', false, 'user');
  });
  quill.keyboard.addBinding({ key: 'y', shortKey: true }, () => quill.history.redo());
  quill.root.spellcheck = false;
  quill.root.role = 'textbox';
  quill.root.ariaMultiLine = 'true';
  quill.root.ariaLabel = '笔记内容';
  return quill;
}

/**
 * Undoing puts the cursor where it was. The editor's history misses the places to which it was moved
 * silently, as behind what was pasted; it may learn of them only when the change at hand is recorded.
 */
function leadBack(quill: Quill): void {
  quill.on('editor-change', (...[event, range]) => {
    if (event !== 'selection-change' || !range) return;
    queueMicrotask(() => (quill.history.currentRange = range));
  });
}

/** An office program names a copied picture by a path of its own, and gives the picture as a file. */
function showsPictureAlone({ body, images }: Document): boolean {
  const isOutOfReach = [...images].every(({ src }) => src.startsWith('file:'));
  return images.length > 0 && isOutOfReach && !body.textContent.trim();
}

function withKeptPicture(op: Op, take: TakenPictures['take']): Op[] {
  if (typeof op.insert !== 'object' || CellBreak.blotName in op.insert) return [op];
  const [[kind, address]] = Object.entries(op.insert) as [[string, unknown]];
  const isPicture = [PictureWithin, PictureLine].some(({ blotName }) => blotName === kind);
  const kept = isPicture && keptAddress(String(address), take);
  return kept ? [{ ...op, insert: { [kind]: kept } }] : [];
}

function keptAddress(address: string, take: TakenPictures['take']): string | undefined {
  if (isPreview(address)) return address;
  if (/^https?:\/\//i.test(address)) return translateNotepicUrl(address);
  const type = DATA_PICTURE.exec(address)?.[1]?.toLowerCase() ?? '';
  if (!UPLOADED_TYPES.includes(type)) return undefined;
  const bytes = Uint8Array.from(atob(address.replace(DATA_PICTURE, '')), (sign) =>
    sign.charCodeAt(0),
  );
  return take(new File([bytes], '', { type }));
}
