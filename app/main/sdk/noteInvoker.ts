import type {
  NoteGroupItem,
  NoteItem,
  NoteModifyMsgReq,
  NoteModifyMsgRsp,
  NoteResult,
} from '@protocol';
import { noteCalls } from '@protocol/builtCalls';
import { loadCoreSdk, SERVER, type NativeRecord } from '@native/api/core';
import { logger } from '../common';
import { Invoker, withBuilt } from './build';
import { plain } from './listingRecords';

const { messages } = loadCoreSdk();

const NoteRequests = withBuilt(Invoker, noteCalls);

/** Notes and their groups. What the server says counts; earlier answers are passed over. */
export class NoteInvoker extends NoteRequests {
  /** The whole list of a group, or of all groups with 0; `start` and `count` don't cut it. */
  fetchNoteList(
    groupId: number | string,
    start: number,
    count: number,
    orderType = 0,
  ): Promise<{ items: NoteItem[]; total_count: number; finish_flag: true }> {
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

  fetchNoteDetail(noteId: string, fromRecycle?: boolean): Promise<{ item: NoteItem }> {
    return new Promise((resolve, reject) => {
      this.sdk_.invokeCallback('fetchNoteDetail', noteId, fromRecycle, (error, answer) => {
        if (!answer) reject(error);
        else if (answer[1] === SERVER) resolve({ item: answer[0].toJsObject() });
      });
    });
  }

  fetchNoteGroupList(): Promise<{ group_items: NoteGroupItem[] }> {
    return new Promise((resolve, reject) => {
      this.sdk_.invokeCallback('fetchNoteGroupList', (error, answer) => {
        if (!answer) reject(error);
        else if (answer[1] === SERVER) resolve({ group_items: plain(answer[0]) });
      });
    });
  }

  async modifyNote(request: NoteModifyMsgReq, cached: NoteItem): Promise<NoteModifyMsgRsp> {
    const args = [new messages.NoteModifyMsgReq(request), new messages.NoteItem(cached)];
    const [answer] = await this.sdk_.invoke('modifyNote', ...args);
    return answer!.toJsObject();
  }

  async addNoteGroup(name: string): Promise<{ group_item: NoteGroupItem }> {
    return groupAnswer(await this.sdk_.invoke('addNoteGroup', name));
  }

  deleteNoteGroup(group: NoteGroupItem): Promise<unknown[]> {
    return this.sdk_.invoke('deleteNoteGroup', new messages.NoteGroupItem(group));
  }

  async modifyNoteGroup(
    group: NoteGroupItem,
    name: string,
  ): Promise<{ group_item: NoteGroupItem }> {
    const item = new messages.NoteGroupItem(group);
    return groupAnswer(await this.sdk_.invoke('modifyNoteGroup', item, name));
  }

  async moveNoteToGroup(
    noteIds: string[],
    groupId: number,
  ): Promise<{ ret_msg: NoteResult[]; dst_group_item: NoteGroupItem }> {
    const [results, group] = await this.sdk_.invoke('moveNoteToGroup', noteIds, groupId);
    return { ret_msg: plain(results), dst_group_item: group.toJsObject() };
  }
}

function groupAnswer([group]: [NativeRecord]): { group_item: NoteGroupItem } {
  return { group_item: group.toJsObject() };
}

function ofGroup(notes: NoteItem[], groupId: number): NoteItem[] {
  if (!(groupId > 0)) return notes;
  return notes.filter((note) => note.note_basic_info?.group_id === groupId);
}

function changed(note: NoteItem): number {
  return note.note_basic_info?.note_mtime ?? 0;
}
