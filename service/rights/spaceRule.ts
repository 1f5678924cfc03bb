import type { RefusalCode } from '@protocol';
import type { ActivityAction } from '../store/activity';
import type { DriveFile } from '../store/files';
import type { Folder, FolderSight } from '../store/folders';
import type { Sight } from '../store/sight';
import type { Space } from '../store/spaces';

/**
 * - `read`: see the item, list it, fetch its content, copy it.
 * - `add`: put folders and files into the folder, also a new version of a file.
 * - `change`: rename or restore the item, give a file a new content.
 * - `remove`: move or delete the item, with all that lies in it.
 * - `manage`: what can't be taken back for anybody, such as clearing the recycle bin.
 */
export type Need = 'read' | 'add' | 'change' | 'remove' | 'manage';

/** What a caller shows beside the account. Memberships are not shown: rules look them up. */
export interface Proof {
  safeToken?: string;
  /** With it the share link alone says what may be read, whoever the caller is. */
  shareKey?: string;
  /** Which of the link's passwords the caller has given. */
  passwordVersion?: number;
  /** A browser that lacks the independent password. It puts things in, and learns of nothing. */
  isLocked?: boolean;
  /** They want the content for themselves, and not only a look at it. */
  takesContent?: boolean;
  /**
   * The service said yes before, and is asked again by an address, an upload or a long task. These
   * keep no token: a rule that wants one asks whether the caller's session still has one.
   */
  wasAllowed?: boolean;
  /** Of a download's address: when that was. */
  allowedAt?: number;
}

export interface Caller {
  uin: number;
  session: string;
  proof: Proof;
}

export type Item = Folder | DriveFile;

/** A question about a space as a whole names its top folder. */
export interface Question {
  caller: Caller;
  need: Need;
  space: Space;
  item: Item;
}

/** What somebody did to an item. */
export interface Deed {
  action:
    | keyof typeof ActivityAction
    | 'replaced'
    | 'copied'
    | 'moved'
    | 'deleted'
    | 'restored'
    /** Deleted for ever. Of a space's top folder: the whole recycle bin. */
    | 'cleared';
  /** As it was before. */
  item: Item;
  newName?: string;
  /** The folder into which it was moved or restored. */
  target?: Folder;
  /** Deeds of one batch belong together. */
  batch?: string;
  /** Of a folder that is made: what lies in it follows. */
  isUploaded?: boolean;
  /** The name of an outsider who did it in the caller's name. */
  giver?: string;
}

/** All that sets one kind of space apart from the others. */
export interface SpaceRule {
  allows(question: Question): boolean;
  /** The code of a no. Without one, the item is as unknown as one that never was. */
  refusalCode?(question: Question): RefusalCode | undefined;
  /** Which folders the caller finds in this one, which they may read. Without it all that lie there. */
  sightIn?(caller: Caller, folder: Folder): FolderSight | undefined;
  sightOf?(caller: Caller, space: Space): Sight;
  /** What a new version needs of the file beside `add`; who lacks it gets a file of their own. */
  replacingNeeds?: Need;
  /** Told before the caller puts an item elsewhere in its space, also out of the recycle bin. */
  beforeMove?(caller: Caller, item: Item, target: Folder): void;
  /** Without it, nothing that is done in such a space is recorded. */
  record?(uin: number, deed: Deed, space: Space): void;
  /** Milliseconds for which deleted items can be restored. Without it they are gone at once. */
  keepsDeletedFor?: number;
}

/** The caller as addresses, uploads and long tasks keep it. */
export function remembered({ uin, session, proof }: Caller): Caller {
  const { shareKey, passwordVersion, isLocked, takesContent } = proof;
  const kept = { shareKey, passwordVersion, isLocked, takesContent };
  return { uin, session, proof: { ...kept, wasAllowed: true } };
}

export function isFile(item: Item): item is DriveFile {
  return 'sha' in item;
}

/** The id of the folder in which the item lies; none for a top one. */
export function folderAbove(item: Item): number | null {
  return isFile(item) ? item.folder : item.parent;
}
