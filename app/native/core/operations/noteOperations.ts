/*
 * Reads and changes notes and their groups, with a service command behind each operation and no
 * use of the local lists. The fetches answer through `several` and name SERVER as their source;
 * the changes answer once, mostly with the record that the service gives back.
 */
import { SERVER } from '../driveLists';
import { messages, wrap, type NativeRecord } from '../records';
import type { CoreContext } from './coreContext';
import { once, several, type Operations } from './operation';

/**
 * `messages` makes a class on first access, so these three are made as soon as the module loads.
 */
const { NoteGroupItem, NoteItem, NoteResult } = messages;

/** Notes are always read from the service: two machines may write the same one. */
export function noteOperations({ caller }: CoreContext): Operations {
  return {
    fetchNoteList: several(async (answer) => {
      const list = { order_type: 0, group_id: 0 };
      const { items = [], ...first } = await caller.call('NotePageListGet', list);
      // Goes on only while the flag is exactly false; a missing flag ends the loop. The offset is
      // the number of notes gathered so far: after pages of 50 and 30, the next request starts at
      // 80.
      for (let isWhole = first.finish_flag; isWhole === false;) {
        const page = await caller.call('NotePageListGet', { ...list, offset: items.length });
        items.push(...(page.items ?? []));
        isWhole = page.finish_flag;
      }
      answer(wrap(NoteItem, items), true, SERVER);
    }),

    fetchNoteDetail: several(async (answer, noteId: string, isFromRecycle?: boolean) => {
      const request = { note_id: noteId, is_from_recycle: Boolean(isFromRecycle) };
      answer(new NoteItem((await caller.call('NoteDetail', request)).item), SERVER);
    }),

    fetchNoteGroupList: several(async (answer) => {
      answer(wrap(NoteGroupItem, (await caller.call('NoteGroupList', {})).group_items), SERVER);
    }),

    /** A request that doesn't say which version it changes means that of the cached note. */
    modifyNote: once(
      async ({ fields: request }: NativeRecord, { fields: cached }: NativeRecord) => {
        const seen = cached.note_basic_info?.diff_version;
        // The request's own `local_mtime` wins, even if it is 0. Otherwise the cached
        // `diff_version` is sent in that field, and if neither exists it stays undefined.
        const version = request.local_mtime ?? seen;
        const answer = await caller.call('NoteModify', { ...request, local_mtime: version });
        return [new messages.NoteModifyMsgRsp(answer)];
      },
    ),

    addNoteGroup: once(async (name: string) => {
      const { group_item } = await caller.call('NoteGroupAdd', { group_name: name });
      return [new NoteGroupItem(group_item)];
    }),

    deleteNoteGroup: once(async ({ fields: group }: NativeRecord) => {
      // Just the id and the name identify the group; the record's other fields are not sent.
      const { group_id, group_name } = group;
      await caller.call('NoteGroupDelete', { group_id, group_name });
      return [];
    }),

    modifyNoteGroup: once(async ({ fields: group }: NativeRecord, name: string) => {
      const { group_id, group_name } = group;
      const request = { group_id, group_name, dst_group_name: name };
      return [new NoteGroupItem((await caller.call('NoteGroupModify', request)).group_item)];
    }),

    moveNoteToGroup: once(async (noteIds: string[], groupId: number) => {
      const request = { note_ids: noteIds, dst_group_id: Number(groupId) };
      // Notes have results of their own in `ret_msg`, so a call that succeeds can still report on
      // them one by one.
      const { ret_msg, dst_group_item } = await caller.call('NoteMoveToGroup', request);
      return [wrap(NoteResult, ret_msg), new NoteGroupItem(dst_group_item)];
    }),
  };
}
