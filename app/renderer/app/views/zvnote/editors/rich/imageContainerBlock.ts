import { BlockEmbed } from 'quill/blots/block';
import { PICTURE_BLOCK } from '@features/notes/storedForm';

/** Preview address → final address. Undo may bring a preview back after its upload has ended. */
export const finalAddresses = new Map<string, string>();

/** A picture on a line of its own. One with a preview's address lies under a loading mask. */
export class ImageContainerBlock extends BlockEmbed {
  static override blotName = 'picture';
  static override className = PICTURE_BLOCK;
  static override tagName = 'DIV';

  static override create(address: string): HTMLElement {
    const block = super.create() as HTMLElement;
    block.contentEditable = 'false';
    const wrap = Object.assign(document.createElement('div'), { className: 'image-wrap' });
    const src = finalAddresses.get(address) ?? address;
    wrap.append(Object.assign(new Image(), { src, alt: '' }));
    block.append(wrap);
    return block;
  }

  static override value(block: HTMLElement): string {
    return block.querySelector('img')?.getAttribute('src') ?? '';
  }
}
