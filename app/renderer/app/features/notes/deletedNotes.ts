import { Listing, pageLength } from '@core/listing';
import type { ItemHolder } from '@shared/model/listItem';
import { namespace } from '@shared/requests/noteService';
import { tellFailure } from '@shared/ui';
import { OwnNote } from './ownNote';

interface Shown {
  noteList: OwnNote[];
  loadDone: boolean;
  /** Told beside the list's name. */
  delNoteNum: number;
}

const USUAL_PAGE = 20;

/** The list on show, as the deleted notes come into it page by page. */
export class DeletedNotes implements ItemHolder<OwnNote> {
  private latest: OwnNote[];

  constructor(private readonly state: Shown) {
    this.latest = state.noteList;
  }

  getKidNodes(): OwnNote[] {
    return this.state.noteList;
  }
  setKidNodes(notes: readonly OwnNote[]): void {
    this.state.noteList = [...notes];
    this.latest = this.state.noteList;
  }
  takeRemovedIds(): string[] {
    const held = new Set(this.state.noteList);
    const removed = this.latest.filter((note) => !held.has(note));
    this.latest = this.state.noteList;
    return removed.map((note) => note.getId());
  }
  removeAll(): void {
    this.state.noteList = [];
    this.state.loadDone = false;
  }
  isLoadDone(): boolean {
    return this.state.loadDone;
  }
  setLoadDone(done: boolean): void {
    this.state.loadDone = done;
    // Other machines may have deleted more since they were counted.
    if (done) this.state.delNoteNum = this.state.noteList.length;
  }
}

/** They are only read: each is listed as it is there, whatever the user still holds of it. */
export function deletedListing(): Listing<OwnNote, DeletedNotes> {
  return new Listing<OwnNote, DeletedNotes>({
    async request(_notes, place) {
      const count = pageLength(USUAL_PAGE, place);
      const page = { orderType: 0, start: place.start, count, groupId: -1 };
      const answer = await namespace('PERSON').fetchRecycleNoteList(page);
      const nodes = (answer.note_item_list ?? []).map((item) => new OwnNote(item));
      return { nodes, finished: Boolean(answer.finish_flag), state: answer.change_mark };
    },
    failed: (error) => tellFailure(error, ''),
  });
}
