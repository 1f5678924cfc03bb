import type { SdkError } from '@bridge';
import type { DirResult, FileResult } from '@protocol';
import { Emitter, type Bus } from '@core/emitter';
import type { FileNode } from '@shared/model/fileNode';
import { isDir, isFile, toFileItem, toFullDirItem } from '@shared/requests/itemRecords';

export interface BatchOptions<Answer> {
  files: readonly FileNode[];
  /** The most items in one request. */
  stepNum?: number;
  /** Results of single items that count as success: done, or what was to go is gone already. */
  okRets?: readonly number[];
  /** Sends one step; answers per-item results in `dir_list` and `file_list`. */
  requestFn: (step: StepData, dirs: FileNode[], files: FileNode[]) => Promise<Answer>;
  /** Unwraps an answer; without a result the answer is read as it is. */
  handleResponse?: (answer: Answer) => StepResults | undefined | void;
}

export const DONE: readonly number[] = [0, 1026];
export const DONE_OR_GONE: readonly number[] = [...DONE, 1019, 1020];

interface BatchEvents {
  process: [done: FileNode[], failed: FileNode[]];
  alldone: [done: FileNode[], failed: FileNode[]];
  fail: [error: SdkError];
}

export type ItemResult = DirResult & FileResult;

export interface StepResults {
  dir_list?: ItemResult[];
  file_list?: ItemResult[];
}

export interface StepData {
  dir_list?: ReturnType<typeof toFullDirItem>[];
  file_list?: ReturnType<typeof toFileItem>[];
}

/**
 * Carries one operation over many items: folders first, in requests of a few items, one at a time.
 *
 * Events: "process" (done, failed) after every step; at the end either "alldone" (done, failed) or,
 * when a request or its answer fails as a whole, "fail" (error).
 */
export class BatchRunner<Answer extends object = StepResults> {
  readonly totalFiles: readonly FileNode[];
  dirs: FileNode[];
  files: FileNode[];
  stepDirs: FileNode[] = [];
  stepFiles: FileNode[] = [];
  /** The latest step's first. */
  succList: FileNode[] = [];
  failList: FileNode[] = [];
  private readonly failRetList: ItemResult[] = [];
  private readonly events = new Emitter() as unknown as Bus<BatchEvents>;

  constructor(private readonly options: BatchOptions<Answer>) {
    this.totalFiles = options.files;
    this.dirs = isDir(options.files);
    this.files = isFile(options.files);
  }

  $on<Name extends keyof BatchEvents>(
    event: Name,
    listener: (...args: BatchEvents[Name]) => void,
  ): this {
    this.events.on(event, listener);
    return this;
  }

  /** The service's results for the failed items, in the order in which they came. */
  getFailRetList(): ItemResult[] {
    return this.failRetList;
  }

  /** After a failure it may run again, and goes on with the step that failed. */
  async run(): Promise<void> {
    try {
      do {
        await this.runStep();
        this.events.emit('process', this.succList, this.failList);
      } while (this.dirs.length + this.files.length > 0);
    } catch (error) {
      this.dirs.unshift(...this.stepDirs);
      this.files.unshift(...this.stepFiles);
      this.events.emit('fail', error as SdkError);
      return;
    }
    this.events.emit('alldone', this.succList, this.failList);
  }

  private async runStep(): Promise<void> {
    const { stepNum = 10, requestFn, handleResponse } = this.options;
    this.stepDirs = this.dirs.splice(0, stepNum);
    this.stepFiles = this.files.splice(0, stepNum - this.stepDirs.length);
    const data: StepData = {
      ...(this.stepDirs.length > 0 && { dir_list: this.stepDirs.map(toFullDirItem) }),
      ...(this.stepFiles.length > 0 && { file_list: this.stepFiles.map(toFileItem) }),
    };
    const answer = await requestFn(data, this.stepDirs, this.stepFiles);
    const results: StepResults = handleResponse?.(answer) || answer;
    const { dir_list: dirs = [], file_list: files = [] } = results;
    this.sortOut([...match(dirs, this.stepDirs), ...match(files, this.stepFiles)]);
  }

  /** What the answer leaves out was not done. */
  private sortOut(results: [FileNode, ItemResult][]): void {
    const { okRets = DONE_OR_GONE } = this.options;
    const isOk = ([, entry]: [FileNode, ItemResult]) => okRets.includes(entry.retcode ?? 0);
    const failed = results.filter((result) => !isOk(result));
    const answered = new Set(results.map(([node]) => node));
    const leftOut = [...this.stepDirs, ...this.stepFiles].filter((node) => !answered.has(node));
    this.failRetList.push(...failed.map(([, entry]) => entry), ...leftOut.map(notHandled));
    this.succList = [...results.filter(isOk).map(([node]) => node), ...this.succList];
    this.failList = [...failed.map(([node]) => node), ...leftOut, ...this.failList];
  }
}

function notHandled(node: FileNode): ItemResult {
  const key = node.isDir() ? 'dir_key' : 'file_id';
  return { [key]: node.getId(), retcode: -1, retmsg: `${node.getName()}未处理` };
}

/** The node that each entry speaks of. The service may write a folder's key in another case. */
function match(entries: ItemResult[], nodes: FileNode[]): [FileNode, ItemResult][] {
  return entries.map((entry) => {
    const id = entry.file_id || entry.dir_key;
    const key = String(entry.dir_key).toLowerCase();
    const node =
      nodes.find((each) => each.getId() === id) ??
      nodes.find((each) => each.getId().toLowerCase() === key);
    if (!node) throw malformedAnswer;
    return [node, entry];
  });
}

const malformedAnswer: SdkError = {
  ret: -1,
  msg: 'cannot find the true file, maybe the server response data invalid',
};
