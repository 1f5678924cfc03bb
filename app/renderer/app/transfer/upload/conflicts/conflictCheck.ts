import type { ListingRecord } from '@bridge';
import type { DirItem } from '@protocol';
import type { FileNode } from '@shared/model/fileNode';
import { teamAuth } from '@shared/model/teamAuth';
import type { LocalFileNode } from '../localFileNode';

/** The nodes, of any depth, to leave out and to upload in the place of a file of their name. */
export interface ConflictOptions {
  cancelQueue: ReadonlySet<LocalFileNode>;
  rewriteQueue: ReadonlySet<LocalFileNode>;
}

export interface ConflictAnswer {
  /** "keep" merges a folder, and puts a file beside its twin; "rewrite" replaces a file. */
  selection: 'keep' | 'rewrite' | 'ignore';
  applyall: boolean;
}

export interface ConflictParts {
  list(dirKey: string): Promise<Partial<Pick<ListingRecord, 'dir_list' | 'file_list'>>>;
  /** Nothing when the user stops the transfer. */
  ask(
    conflictName: string,
    isFolder: boolean,
    mayReplace: boolean,
  ): Promise<ConflictAnswer | undefined>;
}

interface TakenNames {
  folders: Map<string | undefined, DirItem>;
  files: Set<string | undefined>;
}

/** Compares the names of one submission with those of its destination, and asks about each twin. */
export class ConflictCheck {
  private readonly cancelQueue = new Set<LocalFileNode>();
  private readonly rewriteQueue = new Set<LocalFileNode>();
  private readonly forAll: Partial<
    Record<'folder' | 'file' | 'fixedFile', ConflictAnswer['selection']>
  > = {};
  private readonly listings = new Map<string, Promise<TakenNames>>();

  constructor(
    private readonly destDir: FileNode,
    private readonly fileNodes: readonly LocalFileNode[],
    private readonly parts: ConflictParts,
  ) {}

  /** Nothing when the user stopped the transfer. */
  async check(): Promise<ConflictOptions | undefined> {
    const goesOn = await this.checkConflict(
      this.fileNodes,
      this.destDir.getId(),
      this.destDir.getTeamInfo()?.auth_level,
    );
    return goesOn ? { cancelQueue: this.cancelQueue, rewriteQueue: this.rewriteQueue } : undefined;
  }

  private async checkConflict(
    nodes: readonly LocalFileNode[],
    dirKey: string,
    teamLevel = 0,
  ): Promise<boolean> {
    if (!this.listings.has(dirKey)) this.listings.set(dirKey, this.listNames(dirKey));
    const { folders, files } = await this.listings.get(dirKey)!;
    for (const node of nodes) {
      const name = node.getName();
      if (!(node.isDir() ? folders : files).has(name)) continue;
      const selection = await this.select(node, teamLevel <= teamAuth.MODIFY);
      if (!selection) return false;
      if (selection === 'ignore') this.cancelQueue.add(node);
      else if (selection === 'rewrite') {
        this.rewriteQueue.add(node);
        // Another file of this name, from elsewhere on this computer, must not replace the new one.
        files.delete(name);
      } else if (node.isDir()) {
        const { dir_key = '', zyvo_team_dir_info: info } = folders.get(name)!;
        const level = info?.auth_level ?? teamLevel;
        if (!(await this.checkConflict(node.getKidNodes(), dir_key, level))) return false;
      }
    }
    return true;
  }

  /** None of a folder that can't be listed. */
  private async listNames(dirKey: string): Promise<TakenNames> {
    const listing = await this.parts.list(dirKey).catch((error: unknown) => {
      console.warn(`no listing of ${dirKey} for the conflict check`, error);
    });
    return {
      folders: new Map(listing?.dir_list?.map((dir) => [dir.dir_name, dir])),
      files: new Set(listing?.file_list?.map((file) => file.filename)),
    };
  }

  private async select(
    node: LocalFileNode,
    mayReplace: boolean,
  ): Promise<ConflictAnswer['selection'] | undefined> {
    const kind = node.isDir() ? 'folder' : mayReplace ? 'file' : 'fixedFile';
    if (this.forAll[kind]) return this.forAll[kind];
    const answer = await this.parts.ask(node.getName(), node.isDir(), mayReplace);
    if (answer?.applyall) this.forAll[kind] = answer.selection;
    return answer?.selection;
  }
}
