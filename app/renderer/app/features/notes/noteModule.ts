import { defineModule } from '@core/defineModule';
import { isShown } from '@core/place';
import { mayAddData } from '@core/user/mayAddData';
import type { NoteNode } from '@shared/model/noteNode';
import { showWhile, zvContextmenu, zvToast } from '@shared/ui';
import { outlastOutage } from '@transfer/tasks';
import { currentGroup, loadNoteGroup, shelves } from './counts';
import * as filing from './filing';
import { createNote, renewNotes, showRefusal, switchGroup, topNote } from './listing';
import { DELETED_NOTES, noteState, showFailure, type NoteGroup, type NoteState } from './noteState';
import type { OwnNote } from './ownNote';
import { openNote, removeLocalNote } from './opening';
import { editNote, saveAll, saveOnRequest, type NoteEdit } from './saving';
import { goOnAnew, leaveTyped } from './typedAhead';

const menuItems = [
  { name: '刷新', method: 'refresh' },
  { name: '新建笔记', method: 'createNote' },
];

/**
 * The notes, their groups and their saving. An editor is given an `OwnNote` and shows its content,
 * anew whenever that is not what it wrote last. It tells each change by the user, and nothing else,
 * by `edit` with that very node, and may ask for `saveNote`. All else happens here.
 */
export const noteModule = defineModule({
  state: noteState,
  getters: {
    activated: (state, _getters, window): boolean => isShown(state.modAlias, window),
    shelves: (state) => shelves(state),
    curGroupName: (state) => currentGroup(state).group_name,
    curGroupNoteNum: (state) => currentGroup(state).note_count,
    isRecycleGroup: (state) => state.curGroupId === DELETED_NOTES.group_id,
    isListing: ({ isLoading, deleted }) => isLoading || deleted.loading,
    listFailure: ({ loadFailure, deleted }): unknown => loadFailure ?? deleted.failure,
    isEditorEmpty: ({ curEditNoteNode: note }) => !note || note.isBlank,
    /** Of the open note. */
    saveStatus({ curEditNoteNode: note }): '' | 'save' | 'saving' | 'saved' {
      if (!note) return '';
      if (note.getStatus() === 'saving') return 'saving';
      return note.isChanged() || !note.isStored ? 'save' : 'saved';
    },
    getPreviewUrl: (state) => state.previewUrl,
    getPicUrl: (state) => state.picUrl,
    getInsertIndex: (state) => state.index,
    getUploadStatus: (state) => state.isUploading,
  },
  mutations: {
    /** Does nothing to a note that is only read. */
    edit: (state, edit: NoteEdit) => editNote(state, edit),
    typeAhead(state, typed: NoteState['typedAhead']) {
      state.typedAhead = typed;
    },
    leaveTyped: (state) => leaveTyped(state),
    goOnAnew: (state) => goOnAnew(state),
    setIsFromOtherMod(state, isFromOtherMod: boolean) {
      state.isFromOtherMod = isFromOtherMod;
    },
    setPreviewUrl(state, address: string) {
      state.previewUrl = address;
    },
    setPicUrl(state, address: string) {
      state.picUrl = address;
    },
    setInsertIndex(state, index: number) {
      state.index = index;
    },
    setUploadStatus(state, isUploading: boolean) {
      state.isUploading = isUploading;
    },
  },
  actions: {
    /** The first list. A note that was created before it is there stays. */
    load: ({ state }) => renewNotes(state),
    async refresh({ state }) {
      const open = state.curEditNoteNode;
      if (open && !open.isStored && open.isBlank) removeLocalNote(state, open);
      await renewNotes(state);
    },
    /** Other views delete notes too. The open one stays open. */
    catchUp: ({ state }) => renewNotes(state, true),
    /** The network takes its time to come back, and so does the service. */
    async catchUpAfterSleep({ state }) {
      const isAnswered = outlastOutage(
        () => loadNoteGroup(state),
        () => true,
      );
      await isAnswered.then(() => renewNotes(state, true), showFailure);
    },
    switchGroup: ({ state }, groupId: number) => switchGroup(state, groupId),
    /** Any other group is whole. */
    loadMoreNotes: ({ state }) => state.deleted.loadMore(),
    openNote: ({ state }, note: OwnNote) => openNote(state, note),
    topNoteFromOtherTab: ({ state }, note: NoteNode) => topNote(state, note),

    createNote({ state, rootState }, type?: 'rich' | 'markdown') {
      if (mayAddData() && rootState.userInfo.loaded) createNote(state, type === 'markdown');
    },

    /** On the user's wish. Rich text and Markdown alike. Answers whether the service has the text now. */
    saveNote: ({ state }, note: OwnNote) => saveOnRequest(state, note),
    /** Saves every note with unsaved text, open or not, and answers whether all were saved. */
    autoSave: ({ state }) => saveAll(state),

    removeNote: ({ state }, note: OwnNote) => filing.removeNote(state, note).catch(showFailure),
    removeNotePermently: ({ state }, note: OwnNote) =>
      filing.removeNotePermently(state, note).catch(showFailure),
    revertNote: ({ state }, note: OwnNote) =>
      showWhile(filing.revertNote(state, note)).catch(showFailure),

    /** Answers whether the note was moved. */
    async moveNote({ state }, { note, groupId }: { note: OwnNote; groupId: number }) {
      try {
        await showWhile(filing.moveNote(state, note, groupId));
      } catch {
        zvToast.error('移动分组失败，请重新尝试！');
        void renewNotes(state, true);
        return false;
      }
      return true;
    },

    /** Answers the new group's id, or nothing when it was refused. */
    addGroup: ({ state }, name: string) => filing.addGroup(state, name).catch(showRefusal(state)),
    renameGroup: ({ state }, { group, name }: { group: NoteGroup; name: string }) =>
      filing.renameGroup(state, group, name).catch(showRefusal(state)),
    removeGroup: ({ state }, group: NoteGroup) =>
      filing.removeGroup(state, group).catch(showRefusal(state)),

    showEmptyContextMenu({ rootState }, position: { x: number; y: number }) {
      if (!rootState.userInfo.loaded) return;
      zvContextmenu.show({
        items: menuItems,
        position,
        itemClick: (method) => void this.dispatch(method as 'refresh' | 'createNote'),
      });
    },
  },
});

declare module '@core/store' {
  interface ViewModules {
    zvnote: typeof noteModule;
  }
}
