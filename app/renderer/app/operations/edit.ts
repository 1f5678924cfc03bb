/*
 * Opens the first of the given items for editing and ignores the rest. Notes are handed to the
 * notes view through the store, local documents to their program, and online documents to a
 * service page by link.
 */
import { store } from '@core/store';
import { serviceAddress } from '@shared/base/serviceAddress';
import type { FileNode } from '@shared/model/fileNode';
import type { NoteNode } from '@shared/model/noteNode';
import { zvToast } from '@shared/ui';
import { openLocally } from './localEdit/editLocally';
import type { Nodes, OperatorOptions } from './operatorOptions';
import { showView } from './showView';

/** Opens a note in the notes view, an online document on its page, and any other with its program. */
export function edit(items: Nodes | NoteNode | readonly NoteNode[], options: OperatorOptions) {
  const item = 'length' in items ? items[0] : items;
  if (!item) return;
  if (item.isNote()) editNote(item as NoteNode);
  else editDocument(item as FileNode, options);
}

/**
 * The store calls sit in the callback of showView, and their IfLoaded forms are meant for a module
 * that may not be there.
 */
function editNote(note: NoteNode): void {
  showView({ alias: 'note', path: '/disk/note' }, () => {
    store.commitIfLoaded('zvnote/setIsFromOtherMod', true);
    store.dispatchIfLoaded('zvnote/topNoteFromOtherTab', note);
  });
}

function editDocument(file: FileNode, options: OperatorOptions): void {
  // Tested first, so a file that counts as a local document never reaches the online page or the
  // error.
  if (file.isLocalDocument()) return openLocally(file, options);
  if (!file.isMorvaneDoc()) return zvToast.error('非Office文件不能编辑');
  const query = new URLSearchParams({
    type: 'morvaneDoc',
    fileId: file.getId(),
    pdirKey: file.getPdirKey(),
  });
  store.commit('control/goLink', serviceAddress(`/trans?${query}`));
}
