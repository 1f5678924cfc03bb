/*
 * Opens a picture, document or archive in the previewer and carries out what the user asks for
 * there. `openPreviewer` gathers the options, fetches a document's address first where the space
 * demands it, and hands the resulting handle to `serve`. That ties the handle to the space and
 * turns its events into operations of the main window. Answers to the previewer go back as events
 * on the same handle.
 */
import type { SdkError } from '@bridge';
import { report } from '@shared/base/report';
import type { FileNode } from '@shared/model/fileNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { unasked } from '@shared/requests/asked';
import { addressOf, downloadUrlService, FULL_PICTURE } from '@shared/requests/downloadUrlService';
import type { Space } from '@shared/spaces';
import { inSameEvent } from '@shared/ui';
import { announce } from '@core/changes';
import { emitter } from '@core/emitter';
import { here, startLeading } from '@core/place';
import { store } from '@core/store';
import {
  previewService,
  reportPreview,
  tellPreviewFailure,
  type PictureSource,
  type PreviewHandle,
  type PreviewOptions,
} from '@features/preview';
import { closeWithSpace } from '../closeWithSpace';
import type { OperatorOptions } from '../operatorOptions';
import { refreshIfOutdated } from '../refreshView';
import { remove } from '../remove';

export type Options = OperatorOptions & PreviewOptions;

/** A picture, a document or an archive, over the main window. */
export async function openPreviewer(node: FileNode, given: Options, space: Space): Promise<void> {
  // Given to the previewer as well as used below, so a failure refreshes the outdated view
  // whichever of them meets it.
  const refused = (error: SdkError) => refreshIfOutdated(error, given.mod);
  // Views hand the same record to every operation.
  const options = {
    ...given,
    ...optionsFor(node, space),
    pictures: picturesAround(node, given.mod),
    refused,
    mayLead: startLeading(given, node.getName()),
  };
  // Here the address must be known before the previewer opens. Pictures skip this, as they have
  // `pictures` and the 'raw' event.
  if (space.addressContext && !node.isImage()) {
    try {
      options.previewUrl = await inSameEvent(
        downloadUrlService.getDocPreviewUrl(node, space.addressContext()),
      );
    } catch (error) {
      // The user hears of the failure only while this preview may still take the lead; the view is
      // refreshed regardless.
      if (options.mayLead()) tellPreviewFailure(node, error as SdkError);
      return refused(error as SdkError);
    }
    announce({ space });
  }
  const handle = previewService.preview(node, options);
  // Nothing was opened, so there is nothing to serve or report.
  if (!handle) return;
  // Gets the caller's options, not the extended ones, so that the operations started from the
  // previewer don't receive its own fields.
  serve(handle, node, given, space);
  if (node.isImage()) reportPreview(node, options);
  // A picture asks for nothing that would tell of the lock; it would merely not load.
  if (space.downloadContext.safebox) store.dispatchIfLoaded('safebox/loadNewSafeToken');
  const kind = node.isImage() ? 'img' : node.isPreviewDoc() ? 'vantor' : 'compress';
  report.hot(`${kind}preview_show`);
}

/** Those of its folder or group, but in the timeline not only those of its day. */
function picturesAround(node: FileNode, mod: string): PictureSource {
  // The picture itself leaves its folder when it is deleted.
  const parent = node.getParent();
  // In the timeline the direct parent holds a single day, so the pictures are taken from one level
  // above.
  const holder = mod === 'time' ? parent?.getParent() : parent;
  return {
    // Reads the holder at each call, so pictures that are loaded or deleted later are taken into
    // account. Without a holder the list is empty, counts as whole and loads no more.
    held: () => holder?.getKidImages?.() ?? [],
    isWhole: () => holder?.isLoadDone() ?? true,
    loadMore: async () => Boolean(holder) && store.view(mod).loadMoreOf(holder!),
  };
}

function optionsFor(node: FileNode, space: Space): Partial<PreviewOptions> {
  // A space without an address context needs only to know whether the item is an archive; the
  // previewer's actions are then not set here.
  if (!space.addressContext) return { v2: node.isCompress() };
  const { owner } = space.downloadContext;
  const uin = Number(store.state.userInfo.uin);
  // Both sides are made numbers, as an owner's uin given as text would never equal a number.
  return {
    actions: { download: true, remove: true },
    ...(owner && { uin, alwaysOwn: Number(owner.share_root_dir_uin) === uin }),
  };
}

function serve(handle: PreviewHandle, opened: FileNode, options: Options, space: Space): void {
  // Settles when the previewer closes, by the user or through the space: `close` below emits the
  // same event that this waits for.
  const answer = new Promise<void>((resolve) => handle.once('close', resolve));
  closeWithSpace(space, { answer, close: () => handle.emit('close') });
  // The item is that of the view, and what is asked for in the previewer may show over it.
  const wish = () => ({ ...options, isCurrent: here().isCurrent });
  handle.on('share', (node) => emitter.emit('operator:action', 'share', [node], wish()));
  handle.on('download', (node) => emitter.emit('operator:action', 'download', [node], wish()));
  handle.on('remove', (node) => {
    remove([node], options).then(
      (removed) => removed.length > 0 && handle.emit('removedone', node),
      // The user has been told.
      () => {},
    );
  });
  handle.on('raw', (picture) => {
    announce({ space });
    // A failed request answers with an empty address, so that 'rawdone' follows in any case and
    // the previewer isn't left waiting.
    void unasked(() => rawAddress(picture, space))
      .catch(() => '')
      .then((address) => handle.emit('rawdone', picture, address));
  });
  handle.on('decompress', (selectedList) => {
    // The selection lies inside the archive, so the operation gets the opened archive itself as
    // its item and the selected entries as an option.
    const choice = { ...wish(), selectedList, decompressTo: true };
    emitter.emit('operator:action', 'decompress', [opened], choice);
  });
}

async function rawAddress(picture: FileNode, space: Space): Promise<string> {
  const type = FULL_PICTURE;
  if (space.addressContext) {
    const context = { ...space.addressContext(), type };
    return addressOf(await downloadUrlService.getSingleUrl(picture, context));
  }
  // The answer is a list within a list. One picture is asked for, so its record is the first of
  // the first; if there is none, `addressOf` gets undefined.
  const answer = await diskServices('PERSON').fetchDownloadFileInfo({ type, fileNodes: [picture] });
  return addressOf(answer.file_list[0]?.[0]);
}
