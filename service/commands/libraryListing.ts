import {
  encodeAnswerPart,
  joinAnswer,
  resultCodes,
  type LibNewPageListGetMsgReq,
  type LibNewPageListGetMsgRsp,
} from '@protocol';
import { Refusal } from '../refusal';
import type { Steps } from '../store/commits';
import type { LibraryOrder, LibraryPosition } from '../store/libraryFiles';
import { EncodedAnswer, type CommandContext, type SlowCommands } from './command';
import { fileItems, pathText } from './items';
import { PART_LENGTH, readInTurns } from './longAnswer';

/** By `sort_type`. */
const orders: readonly LibraryOrder[] = ['id', 'modified', 'name_order', 'taken', 'size'];

export const libraryListingCommands: SlowCommands = {
  async LibNewPageListGet(context, request) {
    const count = request.count || Infinity;
    const first = listPage(context, request, Math.min(count, PART_LENGTH));
    if (count <= PART_LENGTH || first.finish_flag) return first;
    const parts = await readInTurns(context, (reader) => listInParts(reader, request, count));
    return new EncodedAnswer(joinAnswer('LibNewPageListGet', parts));
  },
};

function* listInParts(
  context: CommandContext,
  request: LibNewPageListGetMsgReq,
  count: number,
): Steps<Uint8Array[]> {
  const parts: Uint8Array[] = [];
  let last: LibNewPageListGetMsgRsp = { server_version: request.local_version };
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
  const order = orders[request.sort_type ?? 0] ?? 'id';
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
  const page = files.slice(0, count);
  const last = page.at(-1);
  return {
    FileItem_items: fileItems(context, page).map((item, place) => {
      const file = page[place]!;
      // Only its folder tells such a file from the other.
      const path = libraries.sharesName(file) ? pathText(context, file.folder) : undefined;
      return path ? { ...item, ext_info: { ...item.ext_info, path } } : item;
    }),
    finish_flag: page.length === files.length,
    server_version: last
      ? JSON.stringify(libraries.position(last, order))
      : (request.local_version ?? ''),
  };
}

function readPosition(version: string | undefined): LibraryPosition | undefined {
  if (!version) return undefined;
  try {
    const { value, key } = JSON.parse(version) as LibraryPosition;
    if ((typeof value === 'number' || typeof value === 'string') && typeof key === 'string') {
      return { value, key };
    }
  } catch {
    // Refused below, as a position of the wrong form.
  }
  throw new Refusal(resultCodes.badRequest);
}
