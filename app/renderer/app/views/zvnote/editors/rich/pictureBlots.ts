import { BlockEmbed } from 'quill/blots/block';
import InlinePicture from 'quill/formats/image';
import { addressOf, isPreview, refusals } from '@features/notes/previewAddresses';
import { PICTURE_BLOCK } from '@features/notes/storedForm';

/**
 * To the editor a picture remains the preview as which it came, so its arrival is no change that could
 * be undone or that would end the words of an input method.
 */
const previews = new WeakMap<Element, string>();

function show(picture: HTMLImageElement, address: string): HTMLImageElement {
  if (isPreview(address)) previews.set(picture, address);
  picture.setAttribute('src', addressOf(address));
  return picture;
}

/** Says at a picture that waits why it does. */
function tellReason(picture: Element): void {
  const reason = refusals.get(valueOf(picture));
  const place = picture.closest('.image-wrap') ?? picture;
  if (reason) place.setAttribute('title', reason);
  else place.removeAttribute('title');
}

function valueOf(picture: Element | null): string {
  return (picture && previews.get(picture)) ?? picture?.getAttribute('src') ?? '';
}

/** A picture on a line of its own. */
export class PictureLine extends BlockEmbed {
  static override blotName = 'picture';
  static override className = PICTURE_BLOCK;
  static override tagName = 'DIV';

  static override create(address: string): HTMLElement {
    const block = super.create() as HTMLElement;
    block.contentEditable = 'false';
    const wrap = Object.assign(document.createElement('div'), { className: 'image-wrap' });
    const picture = show(Object.assign(new Image(), { alt: '' }), address);
    wrap.append(picture);
    tellReason(picture);
    block.append(wrap);
    return block;
  }

  static override value(block: HTMLElement): string {
    return valueOf(block.querySelector('img'));
  }
}

/** A picture within a line. */
export class PictureWithin extends InlinePicture {
  static override create(address: string): Element {
    const picture = show(super.create(address) as HTMLImageElement, address);
    tellReason(picture);
    return picture;
  }

  static override value(picture: Element): string {
    return valueOf(picture);
  }
}

export function tellReasons(root: Element): void {
  root.querySelectorAll('img').forEach(tellReason);
}

/** Gives the pictures that have arrived their addresses. Answers those that were damaged. */
export function settlePictures(root: Element): HTMLImageElement[] {
  const pictures = [...root.querySelectorAll<HTMLImageElement>('img[src^="blob:"]')];
  return pictures.filter((picture) => {
    const address = addressOf(valueOf(picture));
    if (address && address !== picture.getAttribute('src')) picture.src = address;
    return !address;
  });
}
