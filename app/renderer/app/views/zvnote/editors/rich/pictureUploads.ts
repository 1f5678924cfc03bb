import Quill, { Delta } from 'quill';
import { store } from '@core/store';
import { sanitizeOutputHtml } from '@features/notes/storedForm';
import { noteProcessor, uploadNotePicture, type NotePictures } from '@features/upload';
import { HtmlAttributeEncode } from '@shared/base/escapeHelpers';
import type { NoteNode } from '@shared/model/noteNode';
import { finalAddresses, ImageContainerBlock } from './imageContainerBlock';

/** A note that the editor left while its picture was on the way. */
interface LeftNote {
  note: NoteNode;
  /** What the note held then, without the picture. */
  content: string;
  /** The same with the picture, at its preview's address. */
  withPreview: string;
  lines: Delta;
}

/** The one picture that is being uploaded. It lands in the note that it was put into, and no other. */
export class PictureUploads implements NotePictures {
  private left: LeftNote | undefined;

  constructor(private readonly quill: Quill) {}

  /** At the cursor. While another picture is on its way, nothing happens. */
  insert(picture: File): void {
    const { quill } = this;
    if (!quill.isEnabled() || store.getters['zvnote/getUploadStatus']) return;
    const previewUrl = URL.createObjectURL(picture);
    const { index } = quill.getSelection(true);
    store.commitIfLoaded('zvnote/setUploadStatus', true);
    store.commitIfLoaded('zvnote/setPreviewUrl', previewUrl);
    store.commitIfLoaded('zvnote/setInsertIndex', index);
    quill.insertEmbed(index, ImageContainerBlock.blotName, previewUrl, 'user');
    quill.setSelection(this.placeOf(previewUrl)! + 1, 'user');
    requireReadable(previewUrl)
      .then(() => uploadNotePicture(picture))
      .catch(() => noteProcessor.handleUploadError());
  }

  /** The editor is about to show another note than this one. */
  leave(note: NoteNode, content: string): void {
    const previewUrl = previewAddress();
    if (!this.blockOf(previewUrl)) return;
    const withPreview = sanitizeOutputHtml(this.quill.root, previewUrl);
    this.left = { note, content, withPreview, lines: this.quill.getContents() };
  }

  /** What the editor held, preview included, when it comes back to that note in time. */
  comeBack(note: NoteNode): Delta | undefined {
    const { left } = this;
    if (left?.note !== note || left.content !== note.getContent()) return undefined;
    this.left = undefined;
    return left.lines;
  }

  settle(previewUrl: string, picUrl: string): boolean {
    finalAddresses.set(previewUrl, picUrl);
    const { left } = this;
    const place = this.placeOf(previewUrl);
    if (place !== undefined) {
      // In place: a new block would end the words that an input method is putting together.
      this.blockOf(previewUrl)!.domNode.querySelector('img')!.src = picUrl;
      this.quill.update('api');
    } else if (left) settleInLeft(left, previewUrl, picUrl);
    this.end(previewUrl);
    return place !== undefined || Boolean(left);
  }

  removeUploading(): void {
    const previewUrl = previewAddress();
    const place = this.placeOf(previewUrl);
    if (place !== undefined) this.quill.updateContents(new Delta().retain(place).delete(1), 'api');
    this.end(previewUrl);
  }

  private end(previewUrl: string): void {
    this.left = undefined;
    URL.revokeObjectURL(previewUrl);
  }

  private placeOf(previewUrl: string): number | undefined {
    const block = this.blockOf(previewUrl);
    return block && this.quill.getIndex(block);
  }

  private blockOf(previewUrl: string): ImageContainerBlock | undefined {
    const shown = this.quill.root.querySelector(`img[src="${previewUrl}"]`);
    const block = shown && Quill.find(shown, true);
    return block instanceof ImageContainerBlock ? block : undefined;
  }
}

/** A damaged picture would sit in the note unseen. */
function requireReadable(src: string): Promise<unknown> {
  return new Promise((onload, onerror) => Object.assign(new Image(), { onload, onerror, src }));
}

function previewAddress(): string {
  return store.getters['zvnote/getPreviewUrl'] ?? '';
}

/** When the note has been changed elsewhere meanwhile, the picture goes to its end. */
function settleInLeft(left: LeftNote, previewUrl: string, picUrl: string): void {
  const { note, withPreview } = left;
  const isAsLeft = note.getContent() === left.content;
  const draft = isAsLeft ? withPreview : `${note.getContent()}<p><img src="${previewUrl}"></p>`;
  const isFirst = !draft
    .slice(0, draft.lastIndexOf('<img', draft.indexOf(previewUrl)))
    .includes('<img');
  store.commitIfLoaded('zvnote/edit', {
    note,
    content: draft.replace(previewUrl, () => HtmlAttributeEncode(picUrl)),
    thumbUrl: isFirst ? picUrl : undefined,
    isEmpty: false,
  });
}
