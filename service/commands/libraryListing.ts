/*
 * Lists one library of the caller's drive, either whole, by pages, or as the changes since a mark
 * that the caller sends. Changes are tried first; when they cannot be told, the list itself is
 * read. A short list is answered at once, a long one is read in turns and joined from encoded
 * parts. Each page ends with a position, which the caller, or the loop over the parts, hands back
 * to get the next one.
 */
import {
  encodeAnswerPart,
  joinAnswer,
  resultCodes,
  type FileItem,
  type LibNewPageListGetMsgReq,
  type LibNewPageListGetMsgRsp,
} from '@protocol';
import { Refusal } from '../refusal';
import type { Steps } from '../store/commits';
import type { DriveFile } from '../store/files';
import type { LibraryChange } from '../store/libraryChanges';
import type { LibraryOrder, LibraryPosition } from '../store/libraryFiles';
import { EncodedAnswer, type CommandContext, type SlowCommands } from './command';
import { mapInSteps } from './inSteps';
import { fileItems, pathText } from './items';
import { PART_LENGTH, readInTurns } from './longAnswer';

/** By `sort_type`. Who names none gets them by name, as there is an index for that. */
const orders: readonly LibraryOrder[] = ['name_order', 'modified', 'name_order', 'taken', 'size'];

export const libraryListingCommands: SlowCommands = {
  async LibNewPageListGet(context, request) {
    const { change_mark: known, lib_id: library = 0 } = request;
    const { libraryChanges } = context.store;
    // An empty mark skips the changes but still gets a new mark below, which is how a caller can
    // start. Who leaves the field out gets none.
    const changes = known && libraryChanges.since(known, context.drive, library);
    // Taken before anything is listed, so a change made during a long reading is reported again
    // next time and not missed.
    const change_mark = known === undefined ? undefined : libraryChanges.markOf(context.drive);
    if (changes) {
      const answer = await readInTurns(context, (reader) => listChanged(reader, library, changes));
      if (answer) return { ...answer, change_mark };
    }
    // No count, or 0, asks for everything.
    const count = request.count || Infinity;
    const first = listPage(context, request, Math.min(count, PART_LENGTH));
    if (count <= PART_LENGTH || first.finish_flag) return { ...first, change_mark };
    // Starts again from the request's own position; the page read above served to find out whether
    // one part is enough.
    const parts = await readInTurns(context, (reader) => listInParts(reader, request, count));
    parts.push(encodeAnswerPart('LibNewPageListGet', { change_mark }));
    return new EncodedAnswer(joinAnswer('LibNewPageListGet', parts));
  },
};

/** Nothing when so much has changed that the whole list is shorter. */
function* listChanged(
  context: CommandContext,
  library: number,
  changes: LibraryChange[],
): Steps<LibNewPageListGetMsgRsp | undefined> {
  const { files, libraries } = context.store;
  const touched = yield* libraries.touched(context.drive, library, changes);
  if (!touched) return undefined;
  const gone_ids: string[] = [];
  const items = yield* mapInSteps(touched, (key) => {
    const file = files.byKey(key);
    // A key counts as gone when its file no longer exists, but also when it lies in the recycle
    // bin, another library or another space.
    const isListed =
      file?.space === context.drive && file.library === library && file.recycled === null;
    if (isListed) return libraryItems(context, [file])[0];
    gone_ids.push(key);
    return undefined;
  });
  return { FileItem_items: items, gone_ids, only_changes: true, finish_flag: true };
}

function* listInParts(
  context: CommandContext,
  request: LibNewPageListGetMsgReq,
  count: number,
): Steps<Uint8Array[]> {
  const parts: Uint8Array[] = [];
  // Carries the position from page to page, beginning with the caller's.
  let last: LibNewPageListGetMsgRsp = { server_version: request.local_version };
  // If parts held 1000 files, a count of 2500 would be read as 1000, 1000 and 500. A count of
  // Infinity never shrinks, so then `finish_flag` ends the loop.
  for (let left = count; left > 0 && !last.finish_flag; left -= PART_LENGTH) {
    const next = { ...request, local_version: last.server_version };
    last = listPage(context, next, Math.min(left, PART_LENGTH));
    parts.push(encodeAnswerPart('LibNewPageListGet', last));
    yield;
  }
  return parts;
}

function listPage(
  context: CommandContext,
  request: LibNewPageListGetMsgReq,
  count: number,
): LibNewPageListGetMsgRsp {
  const { libraries } = context.store;
  // An unknown `sort_type` falls back to the order by name.
  const order = orders[request.sort_type ?? 0] ?? 'name_order';
  const files = libraries.list({
    space: context.drive,
    library: request.lib_id ?? 0,
    group: request.group_id ?? 0,
    order,
    descending: request.is_desc_order ?? false,
    after: readPosition(request.local_version),
    // One more than wanted tells whether anything follows.
    count: count + 1,
  });
  // With a count of 100, 101 files are asked for. If all 101 come, the page holds 100 and is not
  // the last; if 100 or fewer come, it is.
  const page = files.slice(0, count);
  const last = page.at(-1);
  return {
    FileItem_items: libraryItems(context, page),
    finish_flag: page.length === files.length,
    server_version: last
      ? JSON.stringify(libraries.position(last, order))
      : (request.local_version ?? ''),
  };
}

function libraryItems(context: CommandContext, files: DriveFile[]): FileItem[] {
  const { libraries } = context.store;
  // The records come in the order of the files, so the index finds the file of each.
  return fileItems(context, files).map((item, place) => {
    const file = files[place]!;
    // Only its folder tells such a file from the other.
    const path = libraries.sharesName(file) ? pathText(context, file.folder) : undefined;
    return path ? { ...item, ext_info: { ...item.ext_info, path } } : item;
  });
}

function readPosition(version: string | undefined): LibraryPosition | undefined {
  if (!version) return undefined;
  try {
    // The text comes back from the caller, so its form is checked. `{"value":5,"key":"a"}` passes;
    // the text `null` parses but throws when taken apart, and ends in the same refusal as broken
    // JSON.
    const { value, key } = JSON.parse(version) as LibraryPosition;
    if ((typeof value === 'number' || typeof value === 'string') && typeof key === 'string') {
      return { value, key };
    }
  } catch {
    // Refused below, as a position of the wrong form.
  }
  throw new Refusal(resultCodes.badRequest);
}
