import type { ListingRecord } from '@bridge';
import type { DirItem, FileItem } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { inOrder } from '@shared/base/inOrder';
import type { FileNode } from '@shared/model/fileNode';
import { teamAuth } from '@shared/model/teamAuth';
import { outlastRestart, toErrorInfo } from '../../tasks';
import type { LocalFileNode } from '../localFileNode';

/** What the user is asked about. */
export interface Conflict {
  name: string;
  isFolder: boolean;
  mayReplace: boolean;
  /** The date of the cloud's file, as lists show it. */
  changed?: number;
  /** Who else has brought it, and when: it may be older than that. */
  broughtBy?: string;
  brought?: number;
}

export interface ConflictAnswer {
  /** "keep" merges a folder, and puts a file beside its twin; "rewrite" replaces a file. */
  selection: 'keep' | 'rewrite' | 'ignore';
  applyall: boolean;
}

export interface ConflictParts {
  list(dirKey: string): Promise<Partial<Pick<ListingRecord, 'dir_list' | 'file_list'>>>;
  /** Where others may have brought them: the newest word on files of a listing, with their uploaders. */
  look?(files: FileItem[]): Promise<FileItem[]>;
  /** Nothing when the user stops the transfer. */
  ask(conflict: Conflict): Promise<ConflictAnswer | undefined>;
  /** Until then, a service that is away is waited for. */
  isWanted?(): boolean;
}

interface TakenNames {
  folders: Map<string | undefined, DirItem>;
  files: Map<string | undefined, FileItem>;
}

/** So many folders are asked for at a time. */
const AT_ONCE = 8;

/**
 * Compares the names of one submission with those of its destination, asks about each twin, and notes what
 * the user wants with it.
 */
export class ConflictCheck {
  private readonly forAll: Partial<
    Record<'folder' | 'file' | 'othersFile' | 'fixedFile', ConflictAnswer['selection']>
  > = {};
  private readonly listings = new Map<string, Promise<TakenNames>>();
  private readonly taken = new Map<readonly LocalFileNode[], Promise<TakenNames>>();
  private readonly lines = Array.from({ length: AT_ONCE }, inOrder);

  constructor(
    private readonly destDir: FileNode,
    private readonly fileNodes: readonly LocalFileNode[],
    private readonly parts: ConflictParts,
  ) {}

  /** False when the user stopped the transfer. */
  check(): Promise<boolean> {
    return this.checkConflict(
      this.fileNodes,
      this.destDir.getId(),
      this.destDir.getTeamInfo()?.auth_level,
    );
  }

  private async checkConflict(
    nodes: readonly LocalFileNode[],
    dirKey: string,
    teamLevel = 0,
  ): Promise<boolean> {
    const { folders, files } = await this.namesFor(nodes, dirKey);
    for (const node of nodes) {
      const name = node.getName();
      const twin = node.isDir() ? undefined : files.get(name);
      if (!twin && !(node.isDir() && folders.has(name))) continue;
      const mayReplace = teamLevel <= teamAuth.MODIFY && twin?.may_replace !== false;
      const selection = await this.select({
        name,
        isFolder: node.isDir(),
        mayReplace,
        changed: twin?.file_mtime,
        broughtBy: twin?.ext_info?.upload_nickname,
        brought: twin?.ext_info?.upload_time ?? twin?.file_ctime,
      });
      if (!selection) return false;
      if (selection === 'ignore') node._choice = 'skip';
      else if (selection === 'rewrite') {
        node._choice = 'replace';
        // The answer holds for what the user was asked about, however long the upload then waits.
        node.setReplaced({ file_id: twin!.file_id, file_sha: [twin!.file_sha ?? ''] });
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

  /** Those of the folders that may be merged come ahead of their questions. */
  private namesFor(nodes: readonly LocalFileNode[], dirKey: string): Promise<TakenNames> {
    const known = this.taken.get(nodes);
    if (known) return known;
    const inLine = this.lines[this.taken.size % AT_ONCE]!;
    const taken = inLine(async () => {
      if (!this.listings.has(dirKey)) this.listings.set(dirKey, this.listNames(dirKey));
      const names = await this.listings.get(dirKey)!;
      await this.refresh(names.files, nodes);
      return names;
    });
    this.taken.set(nodes, taken);
    const goDown = ({ folders }: TakenNames) => {
      for (const node of nodes) {
        const { dir_key } = (node.isDir() && folders.get(node.getName())) || {};
        if (dir_key) void this.namesFor(node.getKidNodes(), dir_key);
      }
    };
    taken.then(goDown, () => {});
    return taken;
  }

  private async listNames(dirKey: string): Promise<TakenNames> {
    const listing = await this.ask(() => this.parts.list(dirKey));
    return {
      folders: new Map(listing?.dir_list?.map((dir) => [dir.dir_name, dir])),
      files: new Map(listing?.file_list?.map((file) => [file.filename, file])),
    };
  }

  private async refresh(
    files: TakenNames['files'],
    nodes: readonly LocalFileNode[],
  ): Promise<void> {
    const { look } = this.parts;
    const twins = nodes.flatMap((node) => (node.isDir() ? [] : (files.get(node.getName()) ?? [])));
    if (twins.length === 0 || !look) return;
    const newest = await this.ask(() => look(twins));
    for (const { filename } of twins) files.delete(filename);
    for (const file of newest ?? []) files.set(file.filename, file);
  }

  /** Only a folder that is gone holds no names. After any other refusal, both files would be kept unasked. */
  private async ask<Answer>(request: () => Promise<Answer>): Promise<Answer | undefined> {
    return outlastRestart(request, this.parts.isWanted).catch((failure: unknown) => {
      if (toErrorInfo(failure).ret !== resultCodes.folderGone) throw failure;
      return undefined;
    });
  }

  /** What is answered for all of one's own files doesn't hold for those that others have changed. */
  private async select(conflict: Conflict): Promise<ConflictAnswer['selection'] | undefined> {
    const { isFolder, mayReplace, broughtBy } = conflict;
    const fileKind = mayReplace ? (broughtBy ? 'othersFile' : 'file') : 'fixedFile';
    const kind = isFolder ? 'folder' : fileKind;
    if (this.forAll[kind]) return this.forAll[kind];
    const answer = await this.parts.ask(conflict);
    if (answer?.applyall) this.forAll[kind] = answer.selection;
    return answer?.selection;
  }
}
