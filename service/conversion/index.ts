/*
 * Takes orders to convert stored PDFs, runs them as background tasks and answers how far they are.
 * The file and the rights to it are checked with the order and again when the task runs, as both
 * can change while it waits. The task has the readers write the document into its own folder, then
 * hands it to the intake and notes the new file's key as its state. Polling and cancelling go by
 * that state.
 */
import { join } from 'node:path';
import { resultCodes } from '@protocol';
import { checkSpace, findFile, requireFile, requireFolder, withoutToken } from '../commands/access';
import type { Actor } from '../commands/command';
import type { ServiceCore, ServicePart } from '../part';
import { Unreadable } from '../readers';
import { Refusal } from '../refusal';
import { fittedName } from '../store/names';
import type { RunningTask } from '../tasks';
import type { OfficeKind } from './convertPdf';

const DAY = 24 * 60 * 60 * 1000;
/**
 * In bytes. A file of exactly 209,715,200 is refused already.
 */
const TOO_LARGE = 200 * 1024 * 1024;
/**
 * The client's `convert_type` is the position in this list, so the order must stay. A 3 finds
 * undefined and is refused.
 */
const kinds: (OfficeKind | undefined)[] = ['docx', 'xlsx', 'pptx'];

/** Clients let the user cancel from ten percent on, which must hold for one that waits, too. */
const Status = { ended: -2, failed: -1, begun: 10, written: 99, finished: 100 } as const;

interface ConversionOrder {
  fileKey: string;
  kind: OfficeKind;
  name: string;
}

interface Converted {
  documentKey: string;
}

/** Turns PDFs into office documents beside them. */
export function startConversion(core: ServiceCore): ServicePart {
  const tasks = core.tasks.define<ConversionOrder, Converted>('conversion', {
    // Most of them only wait for their turn with the readers.
    parallel: 100,
    keptFor: DAY,
    run: (task) => convert(core, task),
  });
  return {
    commands: {
      PdfConvertOffice(context, { file_item: item, convert_type: type = 0 }) {
        const actor = withoutToken(context);
        const file = requireFile(actor, 'read', item?.file_id);
        const kind = kinds[type];
        if (!kind) throw new Refusal(resultCodes.badRequest);
        if (file.size >= TOO_LARGE) throw new Refusal(resultCodes.fileTooLarge);
        // The document's size isn't known yet, so the PDF's stands in for it.
        checkSpace(actor, folderOf(actor, file.key), file.size);
        const name = fittedName(`${item?.filename || file.name.replace(/\.pdf$/, '')}.${kind}`);
        return { task_id: String(tasks.start(actor.caller, { fileKey: file.key, kind, name })) };
      },

      PdfConvertTerminate(context, request) {
        const task = tasks.find(context.caller, Number(request.task_id));
        if (!task) return {};
        tasks.forget(context.caller, task.id);
        // It may have ended since the client last asked.
        const document = findFile(withoutToken(context), 'change', task.state?.documentKey);
        if (document)
          context.store.recycleBin.putFile(document, core.rights.keepsDeletedFor(document));
        return {};
      },
    },

    slowCommands: {
      async PdfConvertProgress({ caller }, request) {
        const task = await tasks.findSoon(caller, Number(request.task_id));
        if (!task) return { status: Status.ended };
        // Looked at before the failures: once a document is noted, the task counts as finished.
        if (task.state) return { status: Status.finished, file_id: task.state.documentKey };
        // An unreadable PDF is a status for the client; other failures are thrown as errors of the
        // command.
        if (task.retcode === resultCodes.pdfUnreadable) return { status: Status.failed };
        if (task.status === 'failed') throw Refusal.again(task);
        // Progress from 0 to 1 becomes 10 to 99: at 0.5 it is 10 + floor(44.5) = 54.
        return {
          status: Status.begun + Math.floor(task.progress * (Status.written - Status.begun)),
        };
      },
    },
  };
}

async function convert(
  { readers, blobs, intake }: ServiceCore,
  task: RunningTask<ConversionOrder, Converted>,
): Promise<void> {
  // The document is there already, and going on would make a second one.
  if (task.state) return;
  const { fileKey, kind, name } = task.input;
  const { sha } = requireFile(task, 'read', fileKey);
  const path = join(task.folder, 'document');
  const wish = {
    asker: task.caller.uin,
    signal: task.signal,
    onProgress: (part: number) => (task.progress = part),
  };
  await blobs
    .read(sha, (source) => readers.read(wish, 'convertedPdf', source, kind, path))
    .catch((error: unknown) => {
      // Only the readers' own verdict becomes a code that `PdfConvertProgress` can tell apart;
      // other errors pass unchanged.
      if (!(error instanceof Unreadable)) throw error;
      throw new Refusal(resultCodes[error.isExcessive ? 'pdfExcessive' : 'pdfUnreadable']);
    });
  await intake.take(task, {
    path,
    name,
    folderKey: folderOf(task, fileKey).key,
    action: 'made',
    alongside: ({ key }) => task.note({ documentKey: key }),
  });
}

/**
 * The document goes beside its PDF, so this needs the right to read the file and the right to add
 * to its folder.
 */
function folderOf(actor: Actor, fileKey: string) {
  const { folder } = requireFile(actor, 'read', fileKey);
  return requireFolder(actor, 'add', actor.store.folders.byId(folder!)?.key);
}
