/*
 * Searches a space for names and answers in pages of hits. No state is kept between pages: the
 * answer's `server_context` is the offset of the next hit, which the client sends back as
 * `local_context`.
 */
import { resultCodes } from '../../protocol';
import { Refusal } from '../refusal';
import { spaceOfHead } from './access';
import type { Commands } from './command';
import { dirItem, fileItem } from './items';

const inNames = 0;
const safebox = 1;
const pageSize = 50;
const fileHit = 1;
const folderHit = 2;

export const searchCommands: Commands = {
  FileSearchbyKeyWord(context, request) {
    if (request.location === safebox) throw new Refusal(resultCodes.notAvailableYet);
    const keyword = request.keyword?.trim() ?? '';
    const start = Number(request.local_context || 0);
    // The offset arrives as text: "abc" becomes NaN and is refused, as are "1.5" and "-1".
    if (!Number.isSafeInteger(start) || start < 0) throw new Refusal(resultCodes.badRequest);
    if ((request.type ?? inNames) !== inNames || keyword === '') {
      return { search_result_list: [], finish_flag: true, total_number: 0, server_context: '' };
    }
    const space = spaceOfHead(context).id;
    const { folders, files, search } = context.store;
    const hits = search.byName(space, keyword, request.suffix ?? '', start, pageSize);
    // Each hit carries the total, so a page behind the last hit reports 0 and counts as finished.
    const total = hits[0]?.total ?? 0;
    // Of 120 hits, the page from 100 holds 20: 100 + 20 reaches the total, and the search is
    // finished.
    return {
      search_result_list: hits.map(({ kind, id }) => ({
        search_high_light_info: { summary: '' },
        ...(kind === 'folder'
          ? { type: folderHit, dir_item: dirItem(context, folders.byId(id)!) }
          : { type: fileHit, file_item: fileItem(context, files.byId(id)!) }),
      })),
      finish_flag: start + hits.length >= total,
      total_number: total,
      server_context: String(start + hits.length),
    };
  },

  FileSearchTipsList: () => ({ tips_word_list: [] }),
};
