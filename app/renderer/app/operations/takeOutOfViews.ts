import { emitter } from '@core/emitter';
import { store, type AddressedView } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';

/**
 * Items have left their folders, and leave the view `mod`. The view of their space's folders may
 * hold them too, behind the shown one: it lists its open folder anew, or its top if that has gone.
 */
export function takeOutOfViews(nodes: FileNode[], mod: string | undefined, { home }: Space): void {
  store.view(mod).commit('remove', nodes);
  if (mod !== home.alias) takeOutOfTree(nodes, store.view(home.alias));
  emitter.emit('files:changed', mod);
}

function takeOutOfTree(nodes: FileNode[], view: AddressedView): void {
  const root = view.rootFolder();
  for (const key of new Set(nodes.map((node) => node.getPdirKey()))) {
    root?.getKid(key, true)?.removeNodes(nodes);
  }
  let top = view.openFolder();
  while (top?.getParent()) top = top.getParent();
  view.dispatch(!top || top.getId() === root?.getId() ? 'refresh' : 'returnRoot');
}
