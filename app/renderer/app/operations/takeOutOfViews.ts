import { store } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';

/**
 * Items have left their folders. They leave the view `mod`; where that is not the view of their
 * space's folders, this one lists those folders anew.
 */
export function takeOutOfViews(nodes: FileNode[], mod: string | undefined, space: Space): void {
  const { alias } = space.home;
  const folderKeys = mod === alias ? [] : new Set(nodes.map((node) => node.getPdirKey()));
  store.view(mod).commit('remove', nodes);
  for (const key of folderKeys) store.view(alias).dispatch('moveToDir', key);
}
