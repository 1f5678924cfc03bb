import type { FileNode } from '@shared/model/fileNode';
import type { Place } from './place';

/**
 * The arguments of each event of the window's bus. A module adds its own, in its own file. What the
 * user wishes carries the place where they asked for it.
 */
export interface WindowEvents {
  'operator:action': OperationCall<Operations>;
  'teamOperator:action': OperationCall<TeamOperations>;
  'upload:uploadfile': [place: Place];
  'upload:uploadfolder': [place: Place];
  /** Without a folder the user is asked for one. */
  'upload:dndUpload': [
    destDir: FileNode | undefined,
    items: LocalItems,
    place: Place,
    arrived?: (item: { getRawPath(): string | undefined }) => void,
  ];
  /** The file manager asks for an upload. */
  'upload:shellUpload': [paths: string[]];
  'offline:download': [place: Place];
  'window:beforeunload': [];
  'uievent:click': [event: MouseEvent];
  [shown: `module:${string}:active`]: [];
}

/** Files and folders of this computer: the name of one, and where all lie once that is known. */
export interface LocalItems {
  first: string;
  count: number;
  paths: string[] | Promise<string[]>;
}

/* eslint-disable @typescript-eslint/no-empty-object-type -- the operations fill both in */
/** The function behind each name that `operator:action` takes. */
export interface Operations {}
/** The same for `teamOperator:action`. */
export interface TeamOperations {}
/* eslint-enable @typescript-eslint/no-empty-object-type */

/** An operation's name, then its arguments. */
export type OperationCall<Facade> = {
  [Name in keyof Facade]: Facade[Name] extends (...args: infer Args) => unknown
    ? [name: Name, ...args: Args]
    : never;
}[keyof Facade];
