import type { LoadParams, SdkReadbale } from '@bridge';
import type { DirItem, FileItem } from '@protocol';
import type { FileNode } from '../model/fileNode';
import type { AddressContext } from '../requests/downloadUrlService';
import type { GroupOwner } from '../requests/shareService';

/**
 * How one space does what all of them do. It adds its own proof (token, owner, team) to each
 * request and takes its own wrapping off each answer. Failures are `SdkError` records.
 */
export interface Space {
  /** The view that shows its folders, and the name of its top folder there. */
  readonly home: { alias: string; path: string; name: string };
  /** What is removed can be brought back. */
  readonly hasRecycleBin: boolean;
  /** Changes show among the user's recent activity. */
  readonly showsInRecent: boolean;

  /** One page of a folder; may answer twice. */
  list(folder: FolderPlace, loadParams: LoadParams): SdkReadbale<FolderPage>;
  /** All folders in a folder; may answer twice. A space whose items can be moved has it. */
  listFolders?(folder: FolderPlace): SdkReadbale<DirItem[]>;
  /** All that is in a folder, for transfers. A space has it where the drive's listing won't do. */
  listAll?(dirKey: string): Promise<FolderPage>;
  /** The folders from the space's top down to this one. */
  path?(dirKey: string): Promise<DirItem[]>;
  /** The same with the names and places that others may have given them meanwhile. Nobody waits for it. */
  currentPath?(dirKey: string): Promise<DirItem[]>;
  /** A taken name is refused: the folder that has it is no new one. Uploads merge into it instead. */
  createDir(parent: FolderPlace, name: string, merge?: 'merge'): Promise<DirItem>;
  rename(node: FileNode, from: string, to: string): Promise<unknown>;
  /** Items of one folder, to another folder of this space. */
  move?(nodes: readonly FileNode[], target: FolderPlace): Promise<BatchAnswer>;
  /** The same, to a folder of the user's drive. */
  moveOut?(nodes: readonly FileNode[], target: FolderPlace): Promise<BatchAnswer>;
  copy?(nodes: readonly FileNode[], target: FolderPlace): Promise<BatchAnswer>;
  remove(nodes: readonly FileNode[]): Promise<BatchAnswer>;
  /** Why the folder doesn't take the items by this action, such as "移动到". Without it every one does. */
  objectionTo?(folder: FileNode, action: string, items: readonly FileNode[]): string | undefined;
  /** What `downloadUrlService` needs now to reach its items; nothing in the user's drive. */
  addressContext?(): AddressContext;

  /** What upload tasks and downloads carry along; they outlive the view that began them. */
  readonly uploadContext: {
    category: 'disk' | 'safebox' | 'sharedir' | 'team';
    extraInfo?: { owner?: GroupOwner; team_uin?: number };
  };
  readonly downloadContext: {
    safebox?: true;
    sharedir?: true;
    owner?: GroupOwner;
    team_uin?: number;
  };
}

/** A folder as requests name it. */
export interface FolderPlace {
  dirKey: string;
  pdirKey: string;
}

export interface FolderPage {
  dir_list?: DirItem[];
  file_list?: FileItem[];
  finish_flag?: number | boolean;
  hide_dir_count?: number;
  hide_file_count?: number;
  /** As this computer knew it; the service's word follows. */
  notComplete?: true;
  /** Another text whenever what is listed has changed. */
  state?: string;
}

/** Each item of a batch succeeds or fails alone. */
export interface BatchAnswer {
  dir_list?: (ItemResult & { dir_key?: string })[];
  file_list?: (ItemResult & { file_id?: string })[];
}

interface ItemResult {
  retcode?: number;
  retmsg?: string;
}
