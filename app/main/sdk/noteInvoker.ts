import type { ServiceRecord } from '@bridge/records';
import { loadCoreSdk, SERVER, type NativeRecord } from '@native/sdk/core';
import { logger } from '../common';
import { Invoker, withBuilt } from './build';
import { plain } from './listingRecords';

const { messages } = loadCoreSdk();

const NoteRequests = withBuilt(Invoker, {
  addNote: 'NoteAddMsgReq',
  deleteNote: 'NoteDeleteMsgReq',
});

/** Notes and their groups. What the server says counts; earlier answers are passed over. */
export class NoteInvoker extends NoteRequests {
  /** The whole list of a group, or of all groups with 0; `start` and `count` don't cut it. */
  fetchNoteList(
    groupId: number | string,
    start: number,
    count: number,
    orderType = 0,
  ): Promise<{ items: ServiceRecord[]; total_count: number; finish_flag: true }> {
    logger.trace(`[note] fetchNoteList start ${start}, count ${count}, orderType ${orderType}`);
    return new Promise((resolve, reject) => {
      this.sdk_.invokeCallback('fetchNoteList', (error, answer) => {
        if (!answer) return reject(error);
        const [notes, complete, source] = answer;
        logger.trace(
          `[note] fetchNoteList noteList size ${notes.length}, completion: ${complete}, from: ${source}`,
        );
        if (source !== SERVER || !complete) return;
        const items = ofGroup(plain(notes), Number(groupId));
        if (!orderType) items.sort((left, right) => changed(right) - changed(left));
        resolve({ items, total_count: items.length, finish_flag: true });
      });
    });
  }

  fetchNoteDetail(noteId: string, fromRecycle?: boolean): Promise<{ item: ServiceRecord }> {
    return new Promise((resolve, reject) => {
      this.sdk_.invokeCallback('fetchNoteDetail', noteId, fromRecycle, (error, answer) => {
        if (!answer) reject(error);
        else if (answer[1] === SERVER) resolve({ item: answer[0].toJsObject() });
      });
    });
  }

  fetchNoteGroupList(): Promise<{ group_items: ServiceRecord[] }> {
    return new Promise((resolve, reject) => {
      this.sdk_.invokeCallback('fetchNoteGroupList', (error, answer) => {
        if (!answer) reject(error);
        else if (answer[1] === SERVER) resolve({ group_items: plain(answer[0]) });
      });
    });
  }

  async modifyNote(request: ServiceRecord, cached: ServiceRecord): Promise<ServiceRecord> {
    const args = [new messages.NoteModifyMsgReq(request), new messages.NoteItem(cached)];
    const [answer] = await this.sdk_.invoke('modifyNote', ...args);
    return answer!.toJsObject();
  }

  async addNoteGroup(name: string): Promise<{ group_item: ServiceRecord }> {
    return groupAnswer(await this.sdk_.invoke('addNoteGroup', name));
  }

  deleteNoteGroup(group: ServiceRecord): Promise<unknown[]> {
    return this.sdk_.invoke('deleteNoteGroup', new messages.NoteGroupItem(group));
  }

  async modifyNoteGroup(
    group: ServiceRecord,
    name: string,
  ): Promise<{ group_item: ServiceRecord }> {
    const item = new messages.NoteGroupItem(group);
    return groupAnswer(await this.sdk_.invoke('modifyNoteGroup', item, name));
  }

  async moveNoteToGroup(
    noteIds: string[],
    groupId: number,
  ): Promise<{ ret_msg: ServiceRecord[]; dst_group_item: ServiceRecord }> {
    const [results, group] = await this.sdk_.invoke('moveNoteToGroup', noteIds, groupId);
    return { ret_msg: plain(results), dst_group_item: group.toJsObject() };
  }
}

function groupAnswer([group]: [NativeRecord]): { group_item: ServiceRecord } {
  return { group_item: group.toJsObject() };
}

function ofGroup(notes: ServiceRecord[], groupId: number): ServiceRecord[] {
  if (!(groupId > 0)) return notes;
  return notes.filter((note) => note.note_basic_info?.group_id === groupId);
}

function changed(note: ServiceRecord): number {
  return note.note_basic_info?.note_mtime ?? 0;
}
