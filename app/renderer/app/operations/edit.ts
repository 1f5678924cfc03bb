import { announce } from '@core/changes';
import { store } from '@core/store';
import { serviceAddress } from '@shared/base/serviceAddress';
import type { FileNode } from '@shared/model/fileNode';
import type { NoteNode } from '@shared/model/noteNode';
import { driveSpace } from '@shared/spaces';
import { zvToast } from '@shared/ui';
import type { Nodes, OperatorOptions } from './operatorOptions';
import { showView } from './showView';

/** Opens a note in the notes view, and a document on the service's page for it. */
export function edit(items: Nodes | NoteNode | readonly NoteNode[], _options: OperatorOptions) {
  const item = 'length' in items ? items[0] : items;
  if (!item) return;
  if (item.isNote()) editNote(item as NoteNode);
  else editDocument(item as FileNode);
}

function editNote(note: NoteNode): void {
  showView({ alias: 'note', path: '/disk/note' }, () => {
    store.commitIfLoaded('zvnote/setIsFromOtherMod', true);
    store.dispatchIfLoaded('zvnote/topNoteFromOtherTab', note);
  });
}

function editDocument(file: FileNode): void {
  const isOnline = file.isMorvaneDoc();
  if (!isOnline && !file.isOfficeDoc()) return zvToast.error('非Office文件不能编辑');
  const query = new URLSearchParams({
    ...(isOnline && { type: 'morvaneDoc' }),
    fileId: file.getId(),
    pdirKey: file.getPdirKey(),
  });
  store.commit('control/goLink', serviceAddress(`/trans?${query}`));
  if (!isOnline) announce({ space: driveSpace });
}
