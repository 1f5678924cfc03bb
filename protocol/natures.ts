import type { CommandName } from './commands';
import { commandNatures } from './generated/messages';

/**
 * What a command does. It says so behind its number in `messages/*.proto`, as in `[(does) = reads]`; without
 * that it doesn't compile.
 */
export interface CommandNature {
  /**
   * - `reads`: only that, or it leaves the same behind however often it comes. All others act once: they carry
   *   an id, under which the service keeps their answer for a repetition; `lostAnswers.test.ts` tries each.
   * - `saves`: it writes something down, and takes nothing away that others have brought. A second one finds
   *   it done, or leaves nothing more that anybody meets.
   * - `adds`: as `saves`, but a second one would add the same once more.
   * - `copies`: as `adds`, and who asks for it twice at once wants two.
   * - `changes`: it may take away, move or rename what others have brought. A second one finds it done.
   * - `takes`: as `changes`, but a second one would be told that the items are no longer where they were.
   */
  does: 'reads' | 'saves' | 'adds' | 'copies' | 'changes' | 'takes';
  /**
   * Folders of the drive or of a team hold other items afterwards, and the engine's copy of the lists doesn't
   * follow: it is asked for anew. Uploads are too many for that.
   */
  changes_folders?: true;
  /** Nobody waits for it, though a click may have set it off. */
  unseen?: true;
  /** A window needs it before all messages have been read. */
  at_start?: true;
}

export const natures: Record<CommandName, CommandNature> = commandNatures;

/** A command that acts once. */
export type ChangingCommand = {
  [Name in CommandName]: (typeof commandNatures)[Name]['does'] extends 'reads' ? never : Name;
}[CommandName];
