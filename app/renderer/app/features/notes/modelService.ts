/*
 * Answers note requests from a map in memory. They go through `slowly`, which waits, may lose the
 * request, does the work without a break and waits again, so that requests can overtake one
 * another. Changes of text meet in `change`, which compares versions and moves the shared clock
 * on. Deleted notes stay in the map with a mark until `NoteRecycleClear` removes them. Refusals
 * carry a `ret` code, while lost requests and answers are plain errors.
 */
import type { NoteAddMsgReq, NoteItem, NoteModifyMsgReq } from '@protocol';
import { resultCodes, resultText } from '@protocol/resultCodes';

/**
 * `version` and `modified` come from the same clock, but `NoteInfoRefresh` moves only `modified`.
 */
interface StoredNote {
  text: string;
  type: number;
  group: number;
  version: number;
  modified: number;
  isDeleted: boolean;
}

interface RawCommand {
  name: string;
  data: { offset: number; count: number; note_id: string; note_ids: string[] };
}

/**
 * Matches no version, as the clock is raised before its first use and so starts at 1.
 */
const NEVER_SEEN = 0;

/** For tests: the notes of a service whose requests and answers take their time, or fail. */
export class ModelService {
  readonly notes = new Map<string, StoredNote>();
  groups = [1, 101];
  readonly groupNames = new Map<number, string>();
  failureRate = 0;
  /** Whether texts arrive, but no word of that comes back. */
  losesAnswers = false;
  /** Whether there is no room for texts. */
  isFull = false;
  /** Grows with each window that is opened: those before hear nothing any more. */
  window = 0;
  /** How long the next requests are under way. */
  delays: number[] = [];
  /** So often was it asked how much room is left. */
  readings = 0;
  /**
   * A counter, not a time: it gives each change a higher number than the one before.
   */
  private clock = 0;

  /**
   * The fixed 0.1 makes a wait of 0.1³ × 2000 = 2 ms, and lets requests fail only at a
   * `failureRate` above 0.1.
   */
  constructor(private readonly random = () => 0.1) {}

  readonly answers = {
    'sdk.user.fetchUserConfig': () => {
      this.readings += 1;
      return Promise.resolve({});
    },
    'sdk.note.fetchNoteList': (group: number) =>
      this.slowly(() => ({ items: this.items((note) => isLiveIn(note, group)) })),
    'sdk.note.fetchNoteDetail': (id: string, isDeleted: boolean) =>
      this.slowly(() => ({ item: itemOf(id, this.find(id, isDeleted), true) })),
    'sdk.note.fetchNoteGroupList': () =>
      this.slowly(() => ({
        group_items: this.groups.map((group_id) => ({
          group_id,
          group_name: this.groupNames.get(group_id),
          note_count: this.items((note) => isLiveIn(note, group_id)).length,
        })),
      })),
    'sdk.note.addNote': (request: NoteAddMsgReq) =>
      this.slowly(() => {
        const note_id = this.addOnce(request);
        // Comes after the note is stored: the caller sees an error although the note exists, and
        // may send it again.
        this.loseAnswer();
        return { note_id, diff_version: this.clock, note_mtime: this.clock };
      }),
    'sdk.note.modifyNote': (request: NoteModifyMsgReq) =>
      this.slowly(() => {
        const note = this.find(request.note_id!);
        // Without `keep_newer` the `undefined` lets `seen` default to the note's own version, so
        // nothing conflicts.
        this.change(note, textOf(request), request.keep_newer ? request.local_mtime : undefined);
        this.loseAnswer();
        return { diff_version: note.version, note_mtime: note.modified };
      }),
    'sdk.note.deleteNote': ({ note_ids: [id] }: RawCommand['data']) =>
      this.slowly(() => {
        if (this.notes.has(id!)) this.notes.get(id!)!.isDeleted = true;
      }),
    'sdk.note.deleteNoteGroup': ({ group_id }: { group_id: number }) =>
      this.slowly(() => {
        this.checkGroup(group_id);
        this.groups = this.groups.filter((group) => group !== group_id);
        // Notes that were already deleted stay so, whatever their group.
        for (const note of this.notes.values()) note.isDeleted ||= note.group === group_id;
      }),
    'sdk.note.modifyNoteGroup': ({ group_id }: { group_id: number }) =>
      this.slowly(() => this.checkGroup(group_id)),
    'sdk.note.moveNoteToGroup': ([id]: string[], group: number) =>
      this.slowly(() => {
        // Checked before the note is touched, so a refused move leaves it in its old group.
        this.checkGroup(group);
        this.find(id).group = group;
        return { ret_msg: [{ retcode: 0 }] };
      }),
    'relq.invoke': (command: RawCommand) => this.slowly(() => this.carryOut(command)),
  };

  add(text: string, type = 2, group = 1, id = String(this.notes.size + 1)): string {
    const now = ++this.clock;
    this.notes.set(id, { text, type, group, version: now, modified: now, isDeleted: false });
    return id;
  }

  /** `seen`: the version that the writer last saw. Without one the text is written in any case. */
  change(note: StoredNote, text: string, seen = note.version): void {
    // Must come before the version check, so that a write can be repeated after its answer was
    // lost. Say version 3 became 4: the repeat still names 3, but finds its own text and passes.
    if (text === note.text) return;
    if (seen !== note.version) throw refusal(resultCodes.noteChanged);
    this.checkRoom();
    const now = ++this.clock;
    Object.assign(note, { text, version: now, modified: now });
  }

  liveTexts(): string[] {
    return [...this.notes.values()].filter((note) => !note.isDeleted).map((note) => note.text);
  }

  private loseAnswer(): void {
    const isLost = this.random() < this.failureRate || this.losesAnswers;
    if (isLost) throw new Error('The answer is lost');
  }

  private checkGroup(group: number): void {
    if (!this.groups.includes(group)) throw refusal(resultCodes.pictureGroupGone);
  }

  private checkRoom(): void {
    if (this.isFull) throw refusal(resultCodes.noSpaceLeft);
  }

  /**
   * A repeated request with the same `note_id` finds the note that the first one made, instead of
   * adding a second.
   */
  private addOnce(request: NoteAddMsgReq): string {
    const { note_id = '', note_type, group_id } = request;
    const made = this.notes.get(note_id);
    if (!made) {
      this.checkRoom();
      // An unknown group gives `undefined`, for which `add` takes group 1.
      const group = this.groups.find((each) => each === group_id);
      return this.add(textOf(request), note_type, group, note_id);
    }
    if (made.isDeleted) throw refusal(resultCodes.noteGone);
    // The same text passes as a repeat; any other is refused, as no version equals `NEVER_SEEN`.
    this.change(made, textOf(request), NEVER_SEEN);
    return note_id;
  }

  private carryOut({ name, data }: RawCommand): object {
    switch (name) {
      case 'NoteRecycleGet': {
        const all = this.items((note) => note.isDeleted);
        const end = data.offset + data.count;
        const note_item_list = all.slice(data.offset, end);
        // Covers all deleted notes, not just this page, so that it differs once one comes, goes or
        // moves between two pages.
        const change_mark = all.map(({ note_basic_info: head }) => head!.note_id).join();
        // With 45 notes and a count of 20, offset 20 ends at 40 and is not the last page; offset
        // 40 ends at 60 and is.
        const finish_flag = end >= all.length;
        return { note_item_list, total_count: all.length, finish_flag, change_mark };
      }
      case 'NoteRecycleRestore': {
        const note = this.notes.get(data.note_ids[0]!);
        if (!note) return {};
        note.isDeleted = false;
        return { rsp_item_list: [{ retcode: 0 }] };
      }
      case 'NoteRecycleClear': {
        const [note_id] = data.note_ids;
        // False for an unknown note too: clearing it again deletes nothing and still reports 0.
        const isLive = this.notes.get(note_id!)?.isDeleted === false;
        if (!isLive) this.notes.delete(note_id!);
        const retcode = isLive ? resultCodes.recycleItemGone : 0;
        return {
          rsp_item_list: [{ note_id, retcode, retmsg: retcode ? resultText(retcode) : '' }],
        };
      }
      case 'NoteInfoRefresh':
        // Puts the note at the top of the lists without a new version, so writers that saw the old
        // one don't conflict.
        this.find(data.note_id).modified = ++this.clock;
        return {};
      default:
        return { total_count: this.liveTexts().length };
    }
  }

  private find(id: string, isDeleted = false): StoredNote {
    const note = this.notes.get(id);
    // An unknown note gives `undefined`, which equals neither state, so it is refused like one in
    // the wrong state.
    if (note?.isDeleted === isDeleted) return note;
    throw refusal(resultCodes.noteGone);
  }

  private items(isWanted: (note: StoredNote) => boolean): NoteItem[] {
    return [...this.notes]
      .filter(([, note]) => isWanted(note))
      .sort(([, left], [, right]) => right.modified - left.modified)
      .map(([id, note]) => itemOf(id, note));
  }

  private async slowly<Answer>(work: () => Answer): Promise<Answer> {
    const { window } = this;
    // The cube keeps most waits short: 0.5 gives 250 ms, and only values near 1 come close to
    // 2000. An entry of `delays` replaces just the wait before the work.
    const wait = (time = this.random() ** 3 * 2000) => new Promise((end) => setTimeout(end, time));
    try {
      await wait(this.delays.shift());
      if (this.random() < this.failureRate) throw new Error('The request is lost');
      const answer = work();
      await wait();
      return answer;
    } finally {
      // Never ends, so a window that was replaced gets neither answer nor error, though the work
      // may have been done.
      if (window !== this.window) await new Promise(() => {});
    }
  }
}

function refusal(ret: number): Error {
  return Object.assign(new Error('Refused'), { ret });
}

function isLiveIn(note: StoredNote, group: number): boolean {
  // Group 0 takes in the live notes of every group.
  return !note.isDeleted && (group === 0 || group === note.group);
}

function textOf({ item_htmltext, item_markdown }: NoteModifyMsgReq): string {
  return item_htmltext?.note_html_content ?? item_markdown!.markdown_content!;
}

/**
 * Lists carry the text only as the title; `isWhole` adds it as content in both forms, whatever the
 * note's type.
 */
function itemOf(note_id: string, note: StoredNote, isWhole = false): NoteItem {
  return {
    note_basic_info: {
      note_id,
      note_title: note.text,
      note_type: note.type,
      group_id: note.group,
      diff_version: note.version,
      note_mtime: note.modified,
      deleted: note.isDeleted,
    },
    ...(isWhole && {
      item_htmltext: { note_html_content: note.text },
      item_markdown: { markdown_content: note.text },
    }),
  };
}
