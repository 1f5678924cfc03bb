/*
 * Moves notes between the service, the store and the editor's frame. Pages of the list come in
 * through loadNotes, openNote fetches a text and shows it, and autoSave reads the editor and
 * passes the text through saveNote to the saving functions. The editor holds one text at a time,
 * so the old one must be taken before another is shown. The maps and sets of the state are keyed
 * by node, not by id, so a note has to keep its node across reloads. Two turn counters void
 * answers that were overtaken by a later call.
 */
import { markRaw } from 'vue';
import { defineModule } from '@core/defineModule';
import type { NoteItem } from '@protocol';
import { pause } from '@shared/base/pause';
import { NoteNode, NoteType } from '@shared/model/noteNode';
import { request } from '@shared/requests/request';
import { tellFailure, zvContextmenu, zvToast } from '@shared/ui';
import { daySections } from './daySections';
import { forgetEditor, withEditor, type EditorContent } from './noteEditorFrame';
import { endSaving, saveContent, saveUnsaved } from './saving';

const SHOWN_AFTER = 16;

function noteState() {
  return {
    /** The editor's page is ready. */
    editorInited: false,
    /** The user has written in the shown note since its text was last taken from the editor. */
    contentChanged: false,
    noteList: [] as NoteNode[],
    curEditNoteNode: null as NoteNode | null,
    loadParams: { start: 0, count: 20, order_type: 0 },
    loadDone: false,
    saveStatus: '' as '' | 'saving' | 'saved',
    menuItems: [
      { name: '刷新', icon: 'refresh', method: 'refresh' },
      { name: '新建笔记', method: 'createNote' },
    ],
    isBusy: false,
    /** Count what was asked for: an answer to anything but the latest is dropped. */
    listTurn: 0,
    openingTurn: 0,
    /** What the editor gave and the service doesn't have yet. */
    unsaved: markRaw(new Map<NoteNode, EditorContent>()),
    /** Their text was taken from the editor before: only then the two can be compared. */
    written: markRaw(new WeakSet<NoteNode>()),
    running: markRaw(new Map<NoteNode, Promise<void>>()),
    /** A save would bring them back. */
    deleting: markRaw(new WeakSet<NoteNode>()),
  };
}

export type OlderNoteState = ReturnType<typeof noteState>;

/** The notes as the older editor page works with them. */
export const noteModule = defineModule({
  state: noteState,
  getters: {
    todayList: ({ noteList }) => daySections(noteList).today,
    yesterdayList: ({ noteList }) => daySections(noteList).yesterday,
    last7dayList: ({ noteList }) => daySections(noteList).last7day,
    over7dayList: ({ noteList }) => daySections(noteList).over7day,
  },
  mutations: {
    /** A note that is open or not saved yet keeps its node. */
    addNotes(state, items: NoteItem[]) {
      // After a refresh the list has lost its saved notes, so open and unsaved ones are found only
      // through the first two sources. A second node for the same id would be cut off from its
      // pending text.
      const held = [state.curEditNoteNode, ...state.unsaved.keys(), ...state.noteList];
      const notes = items.map((item) => {
        const note = new NoteNode(item);
        return held.find((each) => each?.getId() === note.getId()) ?? note;
      });
      // Drops nodes that a page repeats: [a, b] with a page of [b, c] becomes [a, b, c].
      state.noteList = [...new Set([...state.noteList, ...notes])];
    },
    setLoadDone(state, isDone: unknown) {
      state.loadDone = Boolean(isDone);
    },
    showNoteContent(state, note: NoteNode) {
      state.curEditNoteNode?.setSelected(false);
      note.setSelected(true);
      state.curEditNoteNode = note;
      state.contentChanged = false;
      void withEditor((editor) => {
        // withEditor may wait for the frame, and another note can become current meanwhile.
        if (state.curEditNoteNode !== note) return;
        editor.CallJS_ShowNote(note.getId(), note.getNoteType(), note.getContent());
      });
    },
    noteContentChange(state, isChanged: boolean) {
      state.contentChanged = isChanged;
    },
  },
  actions: {
    async loadNotes({ state, commit }): Promise<void> {
      if (state.isBusy || state.loadDone) return;
      // Compared again after the request: refresh raises the count, and the older page must not
      // land in the new list.
      const turn = state.listTurn;
      const { start: offset, count, order_type } = state.loadParams;
      state.isBusy = true;
      try {
        const data = { order_type, offset, count };
        const answer = await request.webapp({ name: 'NotePageListGet', data });
        if (turn !== state.listTurn) return;
        commit('setLoadDone', answer.finish_flag);
        commit('addNotes', answer.items ?? []);
        // The editor and the first page can be ready in either order. Whichever comes second opens
        // the first note, here or in setEditorInited.
        if (state.editorInited && !state.curEditNoteNode) {
          void this.dispatch('openNote', state.noteList[0]);
        }
      } catch (failure) {
        if (turn === state.listTurn) tellFailure(failure, '');
      } finally {
        // A refresh has already reset isBusy for its own load, so an overtaken request must leave
        // it alone.
        if (turn === state.listTurn) state.isBusy = false;
      }
    },
    loadMoreNotes({ state }): Promise<void> {
      // Notes without an id are not known to the service and don't count: 20 stored notes and one
      // new one give an offset of 20.
      state.loadParams.start = state.noteList.filter((note) => note.getId()).length;
      return this.dispatch('loadNotes');
    },
    /** New notes that were never saved stay. */
    refresh({ state }): Promise<void> {
      // Voids the request under way. isBusy has to be cleared too, or loadNotes would return at
      // once.
      state.listTurn += 1;
      state.isBusy = false;
      state.loadParams.start = 0;
      state.loadDone = false;
      state.noteList = state.noteList.filter((note) => !note.getId());
      return this.dispatch('loadNotes');
    },

    setEditorInited({ state, commit }, isInited: boolean): void {
      state.editorInited = isInited;
      if (!isInited) return;
      // An editor that reports ready while a note is current gets that note's text again.
      if (state.curEditNoteNode) commit('showNoteContent', state.curEditNoteNode);
      else void this.dispatch('openNote', state.noteList[0]);
    },

    /** The last call wins. */
    async openNote({ state, commit }, note?: NoteNode): Promise<void> {
      if (!note) return;
      // Raised before the check for the shown note, so choosing that note again also cancels an
      // opening that still waits.
      const turn = ++state.openingTurn;
      if (note === state.curEditNoteNode) return;
      try {
        if (note.getContent()) await pause(SHOWN_AFTER);
        else await loadContent(note);
      } catch (failure) {
        if (turn === state.openingTurn) tellFailure(failure, '');
        return;
      }
      if (turn !== state.openingTurn) return;
      // Has to come before the commit: afterwards the old note is no longer current, and saveNote
      // would drop its text.
      void this.dispatch('autoSave');
      commit('showNoteContent', note);
    },

    /** Saves what was written in the shown note, and what failed before in others. */
    autoSave({ state }): void {
      const note = state.curEditNoteNode;
      for (const left of [...state.unsaved.keys()]) {
        // The current note is left out because its newest text is read from the editor below.
        if (left !== note) void saveUnsaved(state, left, true);
      }
      if (note?.getNoteType() !== NoteType.richText) return;
      // A note whose text was taken before is read even without the flag, which catches keys not
      // reported yet. An untouched one is not read at all.
      if (!state.contentChanged && !state.written.has(note)) return;
      void withEditor((editor) => {
        const editorContentObj = editor.CallJS_GetNoteContent();
        const noteId = editorContentObj.session_id;
        void this.dispatch('saveNote', { noteId, editorContentObj, autoSave: true });
      });
    },

    /** The text of a note that isn't the current one is not taken: the editor is about to show another. */
    async saveNote({ state }, { noteId, editorContentObj, autoSave = false }: SaveRequest) {
      const note = state.curEditNoteNode;
      // Without a current note the left side is undefined, which differs from any id, so this
      // returns as well.
      if (note?.getId() !== noteId || state.deleting.has(note)) return;
      await saveContent(state, note, editorContentObj, autoSave);
    },

    /** Answers whether the note is gone. */
    async removeNote({ state }, note: NoteNode): Promise<boolean> {
      // Set before the first wait, so an autoSave during the deletion can't store the text again.
      state.deleting.add(note);
      try {
        // Waits for a running save, which may be the one that gives a new note its id. The id is
        // read only afterwards, so such a note is deleted at the service too, while one never
        // stored needs no request.
        await endSaving(state, note);
        const data = { note_ids: [note.getId()] };
        if (note.getId()) await request.webapp({ name: 'NoteDelete', data });
      } catch (failure) {
        state.deleting.delete(note);
        tellFailure(failure, '');
        return false;
      }
      void this.dispatch('removeLocalNote', note);
      zvToast.ok('笔记已删除');
      return true;
    },

    removeLocalNote({ state }, note: NoteNode): void {
      const place = state.noteList.indexOf(note);
      // Found before the note leaves the list: the next one, or the previous one for the last.
      // Removing c from [a, b, c] gives b; a single note gives none, and openNote then does
      // nothing.
      const neighbour = state.noteList[place + 1] ?? state.noteList[place - 1];
      state.noteList = state.noteList.filter((each) => each !== note);
      if (state.noteList.length === 0) forgetEditor();
      if (state.curEditNoteNode !== note) return;
      // Cleared first, so the autoSave within openNote finds no current note and doesn't read the
      // removed one's text.
      state.curEditNoteNode = null;
      void this.dispatch('openNote', neighbour);
    },

    createNote({ state, rootState, commit }): void {
      if (!rootState.userInfo.loaded) return;
      const now = Date.now();
      // The single space counts as content, so openNote doesn't ask the service for a text that
      // isn't there.
      const note = new NoteNode({
        note_basic_info: {
          note_id: '',
          diff_version: now,
          note_mtime: now,
          note_ctime: now,
          note_type: NoteType.richText,
          note_title: '新建笔记',
        },
        item_htmltext: { note_html_content: ' ' },
      });
      // Takes the text of the note shown so far, before the commit below replaces it.
      void this.dispatch('autoSave');
      state.loadDone = false;
      state.noteList = [note, ...state.noteList];
      // Cancels an opening that still waits, which would otherwise take the new note's place.
      state.openingTurn += 1;
      commit('showNoteContent', note);
    },

    showEmptyContextMenu({ state, rootState }, position: { x: number; y: number }): void {
      if (!rootState.userInfo.loaded) return;
      zvContextmenu.show({
        items: state.menuItems,
        position,
        itemClick: (method) => void this.dispatch(method as 'refresh' | 'createNote'),
      });
    },
  },
});

/** The button and the menu of the window's frame address today's notes. */
export const inPlaceOfNewer = defineModule({
  // Keeps nothing itself; its actions go through the root to the module registered as `note`.
  state: () => ({}),
  actions: {
    refresh(): Promise<void> {
      return this.root.dispatch('note/refresh');
    },
    createNote(): void {
      void this.root.dispatch('note/createNote');
    },
    showEmptyContextMenu(_, position: { x: number; y: number }): void {
      void this.root.dispatch('note/showEmptyContextMenu', position);
    },
  },
});

interface SaveRequest {
  noteId: string;
  editorContentObj: EditorContent;
  autoSave?: boolean;
}

/**
 * Sets the text both as the current and as the original one, so that later changes are measured
 * against what is stored. An answer without an item is read as an empty note.
 */
async function loadContent(note: NoteNode): Promise<void> {
  const { item } = await request.webapp({ name: 'NoteDetail', data: { note_id: note.getId() } });
  const stored = new NoteNode(item ?? {});
  note.setContent(stored.getContent());
  note.setOriContent(stored.getContent());
  note.setArticleUrl(stored.getArticleUrl());
}

/**
 * Gives `store.state.note` and the `note/` actions their types.
 */
declare module '@core/store' {
  interface ViewModules {
    note: typeof noteModule;
  }
}
