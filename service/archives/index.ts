/**
 * The archive program (WebAssembly) runs in a reader's process and sees only the archive. Its output is cut
 * by the listed sizes into numbered files, so no name in an archive ever becomes a path; they come into the
 * drive once all have proved whole. Links and paths with `..` are left out, and the user is told. Refused
 * beforehand: more than the drive or the disk holds, and more than 2 GiB that is also 200 times the archive.
 * A password stays in memory.
 */
import { isDeepStrictEqual } from 'node:util';
import { resultCodes, type CommandMessages } from '@protocol';
import { requireFile, requireFolder } from '../commands/access';
import type { ServiceCore, ServicePart } from '../part';
import { Refusal } from '../refusal';
import type { Caller } from '../rights';
import { newKey } from '../store/keys';
import type { Placed } from '../transfer/placedEntries';
import { DecompressStatus, LISTING_TASK, Listings } from './listings';
import { unpack, type UnpackOrder } from './unpacking';

const DAY = 24 * 60 * 60 * 1000;
const LONGEST_PASSWORD = 1024;

/** Lists archives and unpacks them into the drive. */
export function startArchives(core: ServiceCore): ServicePart {
  const listings = new Listings(core);
  /** By batch, until the task begins. They are never stored: after a restart the user is asked again. */
  const passwords = new Map<string, string | undefined>();
  const tasks = core.tasks.define<UnpackOrder, Placed>('unpack', {
    // Most of them only wait for their turn with the readers.
    parallel: 100,
    keptFor: DAY,
    run(task) {
      const password = passwords.get(task.input.batch);
      passwords.delete(task.input.batch);
      return unpack(core, task, password);
    },
  });

  /** The same work, half done when a restart took its password. */
  const brokenOff = (caller: Caller, order: UnpackOrder) =>
    tasks.list(caller).find(({ input, state, retcode }) => {
      const isSame = isDeepStrictEqual({ ...input, batch: order.batch }, order);
      return isSame && state !== undefined && retcode === resultCodes.archivePassword;
    });

  return {
    commands: {
      FilePreviewCompressedFileDecompress(context, request) {
        const { caller } = context;
        const { key: fileKey, sha } = requireFile(context, 'read', request.src_file_id);
        const { key: folderKey } = requireFolder(context, 'add', request.dst_pdir_key);
        const order = { fileKey, sha, folderKey, ...choiceOf(request), batch: newKey() };
        const earlier = brokenOff(caller, order);
        const password = request.password?.slice(0, LONGEST_PASSWORD);
        passwords.set((earlier?.input ?? order).batch, password);
        if (earlier) tasks.retry(caller, earlier.id);
        return { task_id: String(earlier?.id ?? tasks.start(caller, order)) };
      },

      FilePreviewCompressedFileDecompressCancel({ caller }, request) {
        const task = tasks.find(caller, Number(request.task_id));
        if (!task) return {};
        passwords.delete(task.input.batch);
        tasks.forget(caller, task.id);
        return {};
      },
    },

    slowCommands: {
      FilePreviewCompressedFileListGet: (context, request) =>
        listings.list(context.caller.uin, requireFile(context, 'read', request.file_id)),

      async FilePreviewCompressedFileProgressQuery(context, request) {
        if (request.task_id === LISTING_TASK) {
          return listings.progress(
            context.caller.uin,
            requireFile(context, 'read', request.file_id),
          );
        }
        const task = await tasks.findSoon(context.caller, Number(request.task_id));
        if (!task) throw new Refusal(resultCodes.archiveTaskGone);
        if (task.status === 'failed') throw Refusal.again(task);
        const percent = Math.min(99, Math.floor(task.progress));
        return task.status === 'done'
          ? { decompress_status: DecompressStatus.finished, decompress_progress: 100 }
          : { decompress_status: DecompressStatus.running, decompress_progress: percent };
      },
    },
  };
}

function choiceOf(
  request: CommandMessages['FilePreviewCompressedFileDecompress']['request'],
): Pick<UnpackOrder, 'entryKeys'> {
  const choice = [
    {},
    { entryKeys: [request.cur_dir_file_path ?? ''] },
    { entryKeys: request.cur_dir_file_paths ?? [] },
  ][request.decompress_type ?? 0];
  if (!choice) throw new Refusal(resultCodes.badRequest);
  return choice;
}
