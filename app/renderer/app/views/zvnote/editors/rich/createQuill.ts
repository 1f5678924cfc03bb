import Quill, { Delta, Parchment, type Op, type Range } from 'quill';
import Clipboard from 'quill/modules/clipboard';
import { translateNotepicUrl } from '@shared/base/urlTranslator';
import { ImageContainerBlock } from './imageContainerBlock';
import { keepKeysQuick } from './keepKeysQuick';
import { pasteQuickly } from './pasteQuickly';
import { FONT_SIZES } from './tools';

const UPLOADED_TYPES = ['png', 'jpeg', 'gif', 'webp', 'bmp'].map((type) => `image/${type}`);

/** Of what is embedded in HTML only pictures of the web stay; one given as data is uploaded. */
class NoteClipboard extends Clipboard {
  protected override convertHTML(html: string): Delta {
    // The editor knows no heading cells, and would run their texts together.
    const cells = html.replace(/<(\/?)th\b/gi, '<$1td');
    return new Delta(super.convertHTML(cells).ops.flatMap(withWebPicture));
  }

  override onPaste(range: Range, pasted: { text?: string; html?: string }): void {
    super.onPaste(range, pasted);
    const picture = dataPictureIn(pasted.html ?? '');
    if (picture) this.quill.uploader.upload(range, [picture]);
  }
}

const fontSize = new Parchment.StyleAttributor('size', 'font-size', {
  scope: Parchment.Scope.INLINE,
  whitelist: FONT_SIZES,
});
Quill.register(
  {
    'formats/size': fontSize,
    'formats/picture': ImageContainerBlock,
    'modules/clipboard': NoteClipboard,
  },
  true,
);

/** `takePicture` gets the picture that is pasted or dropped. */
export function createQuill(element: HTMLElement, takePicture: (picture: File) => void): Quill {
  const quill = new Quill(element, {
    modules: {
      history: { delay: 2000, maxStack: 10, userOnly: true },
      uploader: {
        mimetypes: UPLOADED_TYPES,
        handler: (_range: Range, [picture]: File[]) => takePicture(picture!),
      },
    },
  });
  keepKeysQuick(quill);
  pasteQuickly(quill);
  quill.keyboard.addBinding({ key: ['s', 'S'], shortKey: true, shiftKey: true }, () => {
    quill.format('strike', false, 'user');
  });
  quill.root.spellcheck = false;
  quill.root.role = 'textbox';
  quill.root.ariaMultiLine = 'true';
  quill.root.ariaLabel = '笔记内容';
  return quill;
}

function withWebPicture(op: Op): Op[] {
  if (typeof op.insert !== 'object') return [op];
  const [[kind, address]] = Object.entries(op.insert) as [[string, unknown]];
  const isPicture = ['image', ImageContainerBlock.blotName].includes(kind);
  if (!isPicture || typeof address !== 'string' || !/^https?:\/\//i.test(address)) return [];
  return [{ ...op, insert: { [kind]: translateNotepicUrl(address) } }];
}

function dataPictureIn(html: string): File | undefined {
  const [, type, data] =
    /<img\b[^>]*?\bsrc=["']data:(image\/\w+);base64,([^"']+)/i.exec(html) ?? [];
  if (!data) return undefined;
  const bytes = Uint8Array.from(atob(data), (sign) => sign.charCodeAt(0));
  return new File([bytes], '', { type });
}
