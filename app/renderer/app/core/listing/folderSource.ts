/*
 * Turns the folder service of a space into a source for a `Listing`. Each request takes the order
 * and the space of that moment, and each answer passes through `read`, which puts folders ahead of
 * files.
 */
import type { LoadParams, SdkError } from '@bridge';
import { FileNode } from '@shared/model/fileNode';
import { mapAnswers } from '@shared/requests/answers';
import type { FolderPage, Space } from '@shared/spaces';
import type { ListingSource } from './listing';
import { pageLength, type ListingPage } from './pageChain';

/** Lists the folders of a space. */
export function folderSource(options: {
  space(folder: FileNode): Space;
  order(): Omit<LoadParams, 'start'>;
  listed?(folder: FileNode, page: FolderPage): void;
  failed(error: SdkError): void;
}): ListingSource<FileNode, FileNode> {
  return {
    request(folder, place) {
      const order = options.order();
      // The length depends on the place as well as on the order, and replaces the count that the
      // spread order brings.
      const count = pageLength(order.count, place);
      const key = { dirKey: folder.getId(), pdirKey: folder.getPdirKey() };
      return mapAnswers(
        options.space(folder).list(key, { ...order, start: place.start, count }),
        (page) => {
          // Told before the nodes are made, with the raw page, and again for each further answer.
          options.listed?.(folder, page);
          return read(page);
        },
      );
    },
    failed: (error) => options.failed(error),
  };
}

function read(page: FolderPage): ListingPage<FileNode> {
  return {
    nodes: [...(page.dir_list ?? []), ...(page.file_list ?? [])].map((item) => new FileNode(item)),
    hidden: (page.hide_dir_count ?? 0) + (page.hide_file_count ?? 0),
    finished: Boolean(page.finish_flag),
    isEarly: page.notComplete,
    state: page.state,
  };
}
