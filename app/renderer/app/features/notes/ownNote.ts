import type { NoteItem } from '@protocol';
import { inOrder } from '@shared/base/inOrder';
import { NoteNode } from '@shared/model/noteNode';

export const newNoteId = (): string => crypto.randomUUID().replaceAll('-', '');

export function headOf(note: NoteNode) {
  return {
    note_id: note.getId(),
    note_type: note.getNoteType(),
    note_subtype: note.getNoteSubType(),
    note_title: note.getName(),
    note_summary: note.getSummary(),
    note_md5: note.getNoteMD5(),
    thumb_url: note.getThumbUrl(),
    note_ctime: note.getCreateTime(),
    group_id: note.getGroupId(),
  };
}

/** A note as the notes' view works on it. It has its id before the service hears of it. */
export class OwnNote extends NoteNode {
  /** The text that was sent last, until the answer comes: the service may have it, or get it yet. */
  sent: string | undefined = undefined;
  /** The service's text of the version that is known here; none where that text is gone, as after a crash. */
  base: string | undefined = undefined;
  /** Neither text nor picture, because it is new or the user has emptied it. */
  isBlank = false;
  /** It is too large to be edited: its editor shows only the beginning. */
  isCut = false;
  /** What keeps it from being saved, as the user was told: it is not said anew at each try. */
  told = '';
  takeBackTold = () => {};
  /** The last save was refused, as the next one would be. */
  isRefused = false;
  /** For the requests that change it. */
  readonly inTurn = inOrder();
  private waitingSave: Promise<boolean> | undefined = undefined;

  /** `isStored`: the service is known to have it. */
  constructor(
    item: NoteItem,
    public isStored = true,
  ) {
    super(item);
  }

  mayBeStored(): boolean {
    return this.isStored || this.sent !== undefined;
  }

  /** What was sent may have taken the saved text's place. */
  override isChanged(): boolean {
    return this.sent !== undefined || super.isChanged();
  }

  /** Who asks while a save waits for its turn shares that one. */
  saveInTurn(send: () => Promise<boolean>): Promise<boolean> {
    this.waitingSave ??= this.inTurn(() => {
      this.waitingSave = undefined;
      return send();
    });
    return this.waitingSave;
  }
}
