/*
 * Changes folders and files through the service and then brings the local lists in line, and asks
 * what a transfer needs to know before it starts. Batch commands cut the records down to their
 * keys, send them, and match the answer back to the items, so that the result of each item decides
 * what happens to it in the lists. The lists are touched after the service has answered: if the
 * call is rejected, they stay as they were and the callback gets the failure.
 */
import { LARGEST_ENCLOSED_CONTENT, resultCodes, type DirResult, type FileResult } from '@protocol';
import { path2norm } from '@base/text';
import { smallContents } from '@native/transfer/smallContents';
import { uploadFailures } from '@native/upload/codes';
import { codeText, CommandFailure } from '../coreCodes';
import { DirItem, FileItem, messages, wrap, type NativeRecord, type PlainRecord } from '../records';
import type { CoreContext } from './coreContext';
import { once, type Operations } from './operation';

/**
 * The outcome for one item of a batch; `retmsg` is empty when the item is done.
 */
interface ItemResult {
  retcode: number;
  retmsg: string;
}

const CREATED_BY_USER = 1;

/** With these there is nothing left to do: the item was gone before. */
const goneCodes = new Set<number>([resultCodes.folderGone, resultCodes.fileGone, 1026]);

/**
 * `pick` copies these names into requests and local updates, and drops the rest of the record.
 */
const dirKeys = ['dir_key', 'pdir_key', 'ppdir_key', 'dir_name'] as const;
const fileKeys = ['file_id', 'pdir_key', 'ppdir_key', 'filename'] as const;
/**
 * `local_path` is not among these: it serves to find the content on this machine and stays out of
 * the request.
 */
const uploadFields = [
  ...fileKeys,
  'file_size',
  'file_sha',
  'file_md5',
  'file_exist_option',
  'file_attr_mtime',
  'ext_info',
  'replaced_file',
  'upload_id',
] as const;

/** What changes the drive, and what is asked before a transfer. */
export function driveOperations({ caller, lists }: CoreContext): Operations {
  const create = async (request: PlainRecord) => {
    const dir = await caller.call('DiskDirCreate', request);
    // An answer may leave out the parent's key; the requested one then says which folder's list
    // gains the entry.
    lists.added(dir.pdir_key ?? request.pdir_key, { dirs: [dir], files: [] });
    return [new messages.DiskDirCreateMsgRsp(dir)];
  };

  // Move and copy share the shape of their request and answer, and differ in what the local lists
  // learn afterwards.
  const transfer = (command: 'DiskDirFileBatchMove' | 'DiskDirFileBatchCopy') =>
    once(async (dirs: NativeRecord[], files: NativeRecord[], source: string, target: string) => {
      const items = itemsOf(dirs, files, source);
      const answer = await caller.call(command, {
        dir_list: items.dirs,
        file_list: items.files,
        src_pdir_key: source,
        dst_pdir_key: target,
      });
      const results = resultsOf(items, answer);
      // A copy takes nothing away from the source, so its results leave the lists untouched here.
      if (command === 'DiskDirFileBatchMove') {
        lists.moved(only(items, results, isDone), target);
        // Items that were no longer in the source can't be listed under the target, but must
        // vanish from the local lists too. Items that failed for another reason stay where they
        // are.
        lists.removed(only(items, results, hasLeft));
      }
      return counted(results);
    });

  return {
    createDirReqRsp: once((message: NativeRecord) => create(message.fields)),
    createDir: once((parent: string, name: string) =>
      create({ pdir_key: parent, dir_name: name, create_type: CREATED_BY_USER }),
    ),

    deleteDirFile: once(async (dirs: NativeRecord[], files: NativeRecord[]) => {
      const items = itemsOf(dirs, files);
      const request = { dir_list: items.dirs, file_list: items.files };
      const results = resultsOf(items, await caller.call('DiskDirFileBatchDelete', request));
      // The test is wider than the one behind the counts: an item that was moved away leaves the
      // lists, yet `counted` doesn't count it as settled.
      lists.removed(only(items, results, (result) => isDone(result) || hasLeft(result)));
      return counted(results);
    }),

    moveDirFile: transfer('DiskDirFileBatchMove'),
    copyDirFile: transfer('DiskDirFileBatchCopy'),

    modifyDir: once(async ({ fields: before }: NativeRecord, { fields: after }: NativeRecord) => {
      // The old name is split off because this command wants it as `src_dir_name`, next to the new
      // one; `place` keeps the keys for both the request and the local update.
      const { dir_name: name, ...place } = pick(before, dirKeys);
      const names = { src_dir_name: name, dst_dir_name: after.dir_name };
      await caller.call('DiskDirAttrModify', { ...place, ...names });
      lists.renamed({ dirs: [{ ...place, dir_name: after.dir_name }], files: [] });
      return [];
    }),

    modifyFile: once(async ({ fields: before }: NativeRecord, { fields: after }: NativeRecord) => {
      // The new name has to come after the spread to replace the picked one. The old name travels
      // separately as `src_filename`, and the same object then renames the local entry.
      const file = { ...pick(before, fileKeys), filename: after.filename };
      await caller.call('DiskFileRename', { ...file, src_filename: before.filename });
      lists.renamed({ dirs: [], files: [file] });
      return [];
    }),

    fetchFileInfo: once(async (files: NativeRecord[]) => {
      const request = { file_list: files.map((file) => pick(file.fields, fileKeys)) };
      return [wrap(FileItem, (await caller.call('DiskFileBatchQuery', request)).file_list)];
    }),

    checkUploadFile: once(async (file: NativeRecord) => {
      const request = pick(file.fields, uploadFields);
      // This has to come before the command: when the file has changed, it throws and the service
      // is not asked at all.
      const file_data = await enclosedContent(file.fields);
      const answer = await caller.call('DiskFileUpload', { ...request, file_data });
      return [new messages.DiskFileUploadMsgRsp(answer)];
    }),

    checkDownloadFile: once(async (type: number, file: NativeRecord) => {
      const request = { file_list: [pick(file.fields, fileKeys)], download_type: type };
      const answer = await caller.call('DiskFileBatchDownload', request);
      return [new messages.DiskFileBatchDownloadMsgRsp(answer)];
    }),

    checkPreviewFile: once(async (file: NativeRecord) => {
      const answer = await caller.call('DiskFileDocDownloadAbs', pick(file.fields, fileKeys));
      return [new messages.DiskFileDocDownloadAbsMsgRsp(answer)];
    }),

    checkCloudPlayFile: once(async (file: NativeRecord, uin: number | string) => {
      const request = { ...pick(file.fields, fileKeys), uin: Number(uin) };
      const answer = await caller.call('DiskFileCloudPlay', request);
      return [new messages.DiskFileCloudPlayMsgRsp(answer)];
    }),

    createSafeBoxDir: once(async (parent: string, name: string, token: string, option: number) => {
      const folder = { pdir_key: parent, dir_name: name, file_exist_option: option };
      const request = { ...folder, safe_token: token };
      const { safe_rsp, safe_token } = await caller.call('SafeBoxDirCreate', request);
      return [new DirItem(safe_rsp), safe_token];
    }),

    fileSearchbyKeyWord: once(
      async (
        keyword: string,
        context: string,
        type: number,
        suffix: string,
        location: unknown,
        count?: number,
      ) => {
        // A `location` that is missing or not a number is sent as 0.
        const answer = await caller.call('FileSearchbyKeyWord', {
          keyword,
          local_context: context,
          type,
          suffix,
          location: Number(location) || 0,
          count,
        });
        return [new messages.FileSearchbyKeyWordMsgRsp(answer)];
      },
    ),
  };
}

/** Nothing for what goes by the data road. */
async function enclosedContent({ local_path: path, file_sha: sha, file_size: size }: PlainRecord) {
  // Files without a path or size, and those above the limit, are sent without content; a file of
  // exactly the limit still encloses it.
  if (!path || !size || size > LARGEST_ENCLOSED_CONTENT) return undefined;
  // A failed read and content that is not there both become undefined, so both are reported below
  // as a changed file.
  const content = await smallContents.take(path2norm(path), sha, size).catch(() => undefined);
  if (content !== undefined) return content;
  const { code, message } = uploadFailures.fileChanged();
  throw new CommandFailure(code, message);
}

interface Items {
  dirs: PlainRecord[];
  files: PlainRecord[];
}

interface Results {
  dirs: ItemResult[];
  files: ItemResult[];
}

/** Items that don't name their folder lie in `parent`. */
function itemsOf(dirs: NativeRecord[], files: NativeRecord[], parent?: string): Items {
  // An item's own `pdir_key` is spread later and wins over `parent`. This relies on `pick` leaving
  // out null and undefined, which would otherwise overwrite the parent.
  const place = parent ? { pdir_key: parent } : {};
  return {
    dirs: dirs.map((dir) => ({ ...place, ...pick(dir.fields, dirKeys) })),
    files: files.map((file) => ({ ...place, ...pick(file.fields, fileKeys) })),
  };
}

/** A result for every item, found by its key; an item that the service passed over has failed. */
function resultsOf(
  { dirs, files }: Items,
  answer: { dir_list?: DirResult[]; file_list?: FileResult[] },
): Results {
  // Without a list in the answer the map is empty, and each folder asked for counts as failed. If
  // a key comes twice, its last result holds.
  const dirResults = new Map(answer.dir_list?.map((result) => [result.dir_key, result]));
  const fileResults = new Map(answer.file_list?.map((result) => [result.file_id, result]));
  // The results keep the order of the items, which `only` depends on.
  return {
    dirs: dirs.map((dir) => resultOf(dirResults.get(dir.dir_key))),
    files: files.map((file) => resultOf(fileResults.get(file.file_id))),
  };
}

function resultOf(result: DirResult | FileResult | undefined): ItemResult {
  // An entry without a code means done, while no entry at all means a fault of the service. The
  // two cases must not be merged.
  const retcode = result ? (result.retcode ?? resultCodes.done) : resultCodes.serviceFault;
  if (isDone({ retcode })) return { retcode, retmsg: '' };
  // An empty message is replaced as well as a missing one, hence `||` and not `??`.
  return { retcode, retmsg: result?.retmsg || codeText(retcode) };
}

type Test = (result: Pick<ItemResult, 'retcode'>) => boolean;

const isDone: Test = ({ retcode }) => retcode === resultCodes.done;
const isGone: Test = ({ retcode }) => goneCodes.has(retcode);
/**
 * An item that was gone before counts as a success, since nothing is left to do for it.
 */
const isSettled: Test = (result) => isDone(result) || isGone(result);
/** The folder that was named no longer has it, wherever it is now. */
const hasLeft: Test = (result) => isGone(result) || result.retcode === resultCodes.movedAway;

/**
 * Pairs items and results by position, so `results` must come from `resultsOf` for these same
 * items, unfiltered.
 */
function only({ dirs, files }: Items, results: Results, test: Test): Items {
  return {
    dirs: dirs.filter((_, index) => test(results.dirs[index])),
    files: files.filter((_, index) => test(results.files[index])),
  };
}

/**
 * Gives the settled folders, the settled files and then the single results. For three files with
 * the codes done, `fileGone` and `movedAway`, the second number is 2.
 */
function counted(results: Results): unknown[] {
  const { dirs, files } = results;
  return [dirs.filter(isSettled).length, files.filter(isSettled).length, results];
}

/**
 * Null and undefined fields are left out, but 0, false and empty text stay. With `fileKeys`, a
 * record of `file_id` 'a', `pdir_key` null and `filename` '' gives just `file_id` and `filename`.
 */
function pick(record: PlainRecord, names: readonly string[]): PlainRecord {
  const known = names.filter((name) => record[name] !== undefined && record[name] !== null);
  return Object.fromEntries(known.map((name) => [name, record[name]]));
}
