import { emitter } from '@core/emitter';
import { store } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';

/**
 * Items have left their folders, and leave the view `mod`. The view of their space's folders may
 * hold them too, behind the shown one.
 */
export function takeOutOfViews(nodes: FileNode[], mod: string, { home }: Space): void {
  store.view(mod).commit('remove', nodes);
  if (mod !== home.alias) store.view(home.alias).forget(nodes);
  emitter.emit('files:changed', mod);
}
