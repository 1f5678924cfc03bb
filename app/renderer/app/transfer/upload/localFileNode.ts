import { markRaw } from 'vue';
import type { ReplacedFile } from '@protocol';
import { FileNode, type NodeOptions } from '@shared/model/fileNode';
import type { NodeItem } from '@shared/model/fileRecord';

export const UPLOAD_CATEGORIES = ['disk', 'safebox', 'sharedir', 'team', 'zvNote'] as const;
/** The kind of destination; it selects the processor. */
export type UploadCategory = (typeof UPLOAD_CATEGORIES)[number];

/** What lies behind a node on this computer. Of a folder or a restored file only the path is known. */
export interface RawFile {
  path: string;
  lastModified?: number;
}

/** A local file or folder on its way into the cloud. */
export class LocalFileNode extends FileNode {
  _raw_file: RawFile | undefined;
  _category: UploadCategory | undefined;
  /** The file of the cloud, as the user knew it, in whose place it may come; any other one stays. */
  _replaced: ReplacedFile | undefined;
  /** What the user wants where its name is taken. Else both stay, and folders become one. */
  _choice: 'skip' | 'replace' | undefined;
  /** Of a tree's root: the files and folders below it. */
  __total_tasks = 0;
  /** Of a folder: its children are not known yet, for it was restored or could not be read. */
  _unread = false;

  constructor(item: NodeItem & NodeOptions & { _raw_file?: RawFile; _category?: UploadCategory }) {
    super(item);
    this._raw_file = item._raw_file;
    this._category = item._category;
  }

  setRawFile(file: RawFile): void {
    this._raw_file = file;
  }
  getRawFile(): RawFile | undefined {
    return this._raw_file;
  }
  setModified(lastModified: number): void {
    this._raw_file = { path: this.getRawPath() ?? '', lastModified };
    this._mtime = lastModified;
  }
  getRawPath(): string | undefined {
    return this._raw_file?.path;
  }
  setCategory(category: UploadCategory | undefined): void {
    this._category = category;
  }
  getCategory(): UploadCategory | undefined {
    return this._category;
  }
  setReplaced(file: ReplacedFile | undefined): void {
    this._replaced = file;
  }
  getReplaced(): ReplacedFile | undefined {
    return this._replaced;
  }
  addSize(size: number): void {
    this._file_size += size;
  }
  override getKidNodes(): LocalFileNode[] {
    return super.getKidNodes() as LocalFileNode[];
  }

  /** It goes into this folder; inside an uploaded folder also to the same kind of destination. */
  placeIn(destDir: FileNode): void {
    this.setPdirKey(destDir.getId());
    this.setPPdirKey(destDir.getPdirKey());
    if (destDir instanceof LocalFileNode) this.setCategory(destDir.getCategory());
  }
}

// No view shows these nodes, and there can be a hundred thousand: none of them is made reactive.
markRaw(LocalFileNode.prototype);

/** The names of the node and all above it, top first. */
export function getFileNodePath(node: FileNode): string {
  const parent = node.getParent();
  return parent ? `${getFileNodePath(parent)}/${node.getName()}` : node.getName();
}
