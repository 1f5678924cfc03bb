import type { InjectionKey } from 'vue';
import type { FileNode } from '@shared/model/fileNode';

/** What a row at any depth tells the tree it stands in. */
export interface TreeRowEvents {
  chooseDir(folder: FileNode): void;
  expandDir(folder: FileNode): void;
  createDir(name: string, parent: FileNode, temporary: FileNode): void;
}

/** Each tree provides its own, so trees know nothing of each other. */
export const treeRowEvents: InjectionKey<TreeRowEvents> = Symbol('tree row events');
