/*
 * Reads and changes notes and their groups, partly through the SDK's note part and partly through
 * commands sent with `send`. Changes that file notes, such as deleting or moving them, go through
 * `filing`, which wraps the SDK with `askedCalls`; loading and saving use the bare SDK. Paged
 * commands share `pageRequest` for their fields.
 */
import type { NoteAddMsgReq, NoteGroupItem, NoteItem, NoteModifyMsgReq } from '@protocol';
import { bridge } from '../bridge';
import { askedCalls } from './asked';
import { BaseService } from './baseService';
import { serviceNamespace } from './serviceNamespace';

interface Page {
  orderType: number;
  start: number;
  count: number;
  groupId?: number;
}

/**
 * A function and not a value, so the bridge is looked up at each call and not while the module
 * loads.
 */
const sdk = () => bridge().sdk.note;
/** The editor shows by itself what is loaded and saved. */
const filing = () => askedCalls(sdk());

/** Notes and their groups. Every answer and every failure reaches the caller unchanged. */
export class NoteService extends BaseService {
  /** The whole group at once. */
  fetchNoteList({ groupId = 0, start, count, orderType }: Page) {
    // The SDK takes these by position with the group first, and a missing group becomes 0.
    return sdk().fetchNoteList(groupId, start, count, orderType);
  }

  fetchNoteListNum(page: Page) {
    return this.send('NotePageListGet', pageRequest(page));
  }

  fetchRecycleNoteList(page: Page) {
    // Unlike `fetchNoteListNum`, which leaves a missing group undefined, this always names one, 0
    // by default.
    return this.send('NoteRecycleGet', pageRequest({ ...page, groupId: page.groupId ?? 0 }));
  }

  fetchNoteDetail({ noteId, isFromRecycle = false }: { noteId: string; isFromRecycle?: boolean }) {
    return sdk().fetchNoteDetail(noteId, isFromRecycle);
  }

  addNote(request: NoteAddMsgReq) {
    return sdk().addNote(request);
  }

  /**
   * `cacheNote` is handed on beside the change itself, so the caller must still have the note at
   * hand.
   */
  modifyNote({ reqData, cacheNote }: { reqData: NoteModifyMsgReq; cacheNote: NoteItem }) {
    return sdk().modifyNote(reqData, cacheNote);
  }

  deleteNote({ note_ids }: { note_ids: string[] }) {
    return filing().deleteNote({ note_ids });
  }

  clearRecycleNote({ note_ids }: { note_ids: string[] }) {
    return this.send('NoteRecycleClear', { note_ids });
  }

  restoreRecycleNote({ note_ids }: { note_ids: string[] }) {
    return this.send('NoteRecycleRestore', { note_ids });
  }

  refreshNoteInfo({ note_id }: { note_id: string }) {
    return this.send('NoteInfoRefresh', { note_id });
  }

  fetchNoteGroup() {
    return sdk().fetchNoteGroupList();
  }

  addNoteGroup({ group_name }: { group_name: string }) {
    return filing().addNoteGroup(group_name);
  }

  modifyNoteGroup(change: { group_id: number; src_group_name: string; dst_group_name: string }) {
    // The group is named by its id and its old name; the new name follows as a separate argument.
    const group = { group_id: change.group_id, group_name: change.src_group_name };
    return filing().modifyNoteGroup(group, change.dst_group_name);
  }

  deleteNoteGroup({ group_id, group_name }: NoteGroupItem) {
    return filing().deleteNoteGroup({ group_id, group_name });
  }

  moveNoteToGroup({ note_ids, dst_group_id }: { note_ids: string[]; dst_group_id: number }) {
    return filing().moveNoteToGroup(note_ids, dst_group_id);
  }
}

export const namespace = serviceNamespace((space) => new NoteService(space));

/**
 * `start` goes out as `offset`: a start of 20 with a count of 10 asks for ten notes from offset
 * 20.
 */
function pageRequest({ orderType, start, count, groupId }: Page) {
  return { order_type: orderType, offset: start, count, group_id: groupId };
}
