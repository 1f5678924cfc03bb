/*
 * Chooses a previewer by the kind of item, opens it as a dialog and ties it to the caller by a
 * handle. The handle is returned at once, though documents and archive pages open only after their
 * address has come. Wishes and answers travel over it as events. Its `close` works both ways: from
 * the caller it shuts the dialog, and from here it tells that the dialog has ended.
 */
import type { FileNode } from '@shared/model/fileNode';
import { archivePageAddress } from '@shared/previewers';
import { inSameEvent, openDialog, type OpenDialog } from '@shared/ui';
import { ZvPreviewCompress, ZvPreviewCompressPage } from '../archives';
import { previewAddress } from './previewAddress';
import { createPreviewHandle, type PreviewHandle } from './previewHandle';
import type { PreviewWish } from './previewOptions';
import ZvPreviewDoc from './ZvPreviewDoc.vue';
import ZvPreviewImage from './ZvPreviewImage.vue';

type Previewer = (
  node: FileNode,
  options: PreviewWish,
  handle: PreviewHandle,
) => Opened | Promise<Opened>;
type Opened = OpenDialog<void> | undefined;

/**
 * `manner` is spread last, so a previewer can still override the default.
 */
const openView: typeof openDialog = (viewer, properties, manner) =>
  openDialog(viewer, properties, { asksNothing: true, ...manner });

/** Lays a previewer over the window, and over those that are open already. */
export const previewService = {
  /** Nothing for an item that has no previewer. */
  preview(nodes: FileNode | readonly FileNode[], options: PreviewWish): PreviewHandle | undefined {
    // Takes a single item or a list, of which only the first is opened; an empty list gives no
    // previewer.
    const [node] = [nodes].flat();
    const open = node && previewerOf(node);
    if (!open) return undefined;
    const handle = createPreviewHandle();
    // Some openers return a dialog and some a promise of one; from here on both are handled alike.
    const opening = Promise.resolve(open(node, options, handle));
    // A close that comes during the wait for an address is kept, and shuts the dialog as soon as
    // it is there.
    handle.once('close', () => void opening.then((previewer) => previewer?.close()));
    // Waits until the dialog is answered. Without a dialog, as after a refused address, `close`
    // follows directly, so the caller hears of the end in either case.
    void opening.then((previewer) => previewer?.answer).finally(() => handle.emit('close'));
    return handle;
  },
};

function previewerOf(node: FileNode): Previewer | undefined {
  if (node.isImage()) return previewPictures;
  if (node.isPreviewDoc()) return previewDocument;
  if (node.isCompress()) return previewArchive;
  return undefined;
}

const previewPictures: Previewer = (fileNode, options, handle) => {
  const { actions, uin, alwaysOwn, watermarkText, pictures } = options;
  return openView(ZvPreviewImage, (close) => ({
    fileNode,
    source: pictures,
    handle,
    rights: { actions, uin, alwaysOwn },
    watermarkText,
    onClose: close,
  }));
};

const previewDocument: Previewer = async (fileNode, options, handle) => {
  const url = await inSameEvent(previewAddress(fileNode, options));
  // The wait may have outlasted the caller's interest, so it is asked again before anything opens.
  if (!url || !options.mayLead()) return;
  const { actions, uin, alwaysOwn } = options;
  const previewer = openView(
    ZvPreviewDoc,
    (close) => ({
      fileNode,
      url,
      rights: { actions, uin, alwaysOwn },
      onAction: (action) => handle.emit(action, fileNode),
      onClose: close,
    }),
    { mayCome: options.mayLead },
  );
  // Choosing to delete only emits `remove`; the document stays open until the caller reports that
  // the item is gone.
  handle.once('removedone', previewer.close);
  return previewer;
};

const previewArchive: Previewer = (node, options, handle) =>
  (options.v2 ? previewListing : previewArchivePage)(node, options, handle);

const previewListing: Previewer = (fileNode, options, handle) => {
  const { teamId, shareKey, reportType, mod: busitype, watermarkText } = options;
  return openView(ZvPreviewCompress, (close) => ({
    ...{ fileNode, teamId, shareKey, reportType, busitype, watermarkText },
    // Decompressing also ends the listing: the entries go out first, and the handle's own `close`
    // follows once the dialog has ended.
    onDecompress(entries) {
      handle.emit('decompress', entries);
      close();
    },
    onClose: close,
  }));
};

/**
 * Takes no handle, as this page sends the caller nothing but the `close` that `preview` emits.
 */
const previewArchivePage: Previewer = async (fileNode, options) => {
  const address = await inSameEvent(previewAddress(fileNode, options));
  if (!address || !options.mayLead()) return;
  return openView(
    ZvPreviewCompressPage,
    (close) => ({
      fileNode,
      url: archivePageAddress(address),
      watermarkText: options.watermarkText,
      onClose: close,
    }),
    { mayCome: options.mayLead },
  );
};
