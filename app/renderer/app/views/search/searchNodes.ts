/*
 * Wraps a search hit in a file or note node that also carries the summary sent with the highlight.
 * On the hit, that highlight lies beside the item, so searchNodeOf folds it into the item before
 * it calls a constructor, which takes both as one object.
 */
import type { NoteItem, SearchHighLightInfo, SearchResult } from '@protocol';
import { FileNode } from '@shared/model/fileNode';
import type { NodeItem } from '@shared/model/fileRecord';
import { NoteNode } from '@shared/model/noteNode';

export type SearchNode = SearchFileNode | SearchNoteNode;

type Highlighted = { search_high_light_info?: SearchHighLightInfo };

const FILE_HIT = 1;
const NOTE_HIT = 3;

export function searchNodeOf(hit: SearchResult): SearchNode {
  const { type, search_high_light_info } = hit;
  if (type === NOTE_HIT) return new SearchNoteNode({ ...hit.note_item, search_high_light_info });
  // Whatever is neither 1 nor 3 is read from dir_item, so a further kind of hit needs its own
  // branch above.
  const item = type === FILE_HIT ? hit.file_item : hit.dir_item;
  return new SearchFileNode({ ...item, search_high_light_info });
}

export class SearchFileNode extends FileNode {
  private readonly summary: string | undefined;

  constructor(item: NodeItem & Highlighted) {
    super(item);
    this.summary = item.search_high_light_info?.summary;
  }

  /** The text around the keyword, where that is not in the name. */
  getHighlightSummary(): string | undefined {
    return this.summary;
  }
}

/** In a pop it stands for a group that holds only itself, until it is removed. */
export class SearchNoteNode extends NoteNode {
  private readonly summary: string | undefined;
  private isRemoved = false;

  constructor(item: NoteItem & Highlighted) {
    super(item);
    this.summary = item.search_high_light_info?.summary;
  }

  getHighlightSummary(): string | undefined {
    return this.summary;
  }
  getKidNodes(): SearchNoteNode[] {
    // After removeNode the same call gives an empty list, which is how the group comes to hold
    // nothing.
    return this.isRemoved ? [] : [this];
  }
  removeNode(): void {
    this.isRemoved = true;
  }
}
