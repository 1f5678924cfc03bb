import { setTimeout as wait } from 'node:timers/promises';
import { resultCodes, type SearchResult } from '@protocol';
import type { DocumentTexts } from '../contents/documentTexts';
import { Refusal } from '../refusal';
import { isFile } from '../rights';
import type { SearchHit, TextHit } from '../store/search';
import { may, spaceOfHead } from './access';
import type { CommandContext, SlowCommands } from './command';
import { dirItem, fileItem } from './items';

const IN_NAMES = 0;
const IN_TEXTS = 10;
const SAFEBOX = 1;
const pageSize = 50;
const FILE_HIT = 1;
const FOLDER_HIT = 2;
const LONGEST_KEYWORD = 200;

/** So long does a search wait for documents that were never read; then it is asked again. */
const PATIENCE = 3000;

export function searchCommands(texts: DocumentTexts): SlowCommands {
  return {
    async FileSearchbyKeyWord(context, request) {
      if (request.location === SAFEBOX) throw new Refusal(resultCodes.notAvailableYet);
      const keyword = request.keyword?.trim().slice(0, LONGEST_KEYWORD) ?? '';
      const start = Number(request.local_context || 0);
      if (!Number.isSafeInteger(start) || start < 0) throw new Refusal(resultCodes.badRequest);
      const space = context.store.transaction(() => spaceOfHead(context, 'read')).id;
      const suffix = request.suffix ?? '';
      const type = request.type ?? IN_NAMES;
      const isSearched = keyword !== '' && (type === IN_NAMES || type === IN_TEXTS);
      if (!isSearched) return { search_result_list: [], finish_flag: true };

      const { search } = context.store;
      const hits = search.byName(space, keyword, suffix, start, pageSize);
      const total = hits[0]?.total ?? 0;
      const isLast = start + hits.length >= total;
      if (type === IN_NAMES) {
        return {
          search_result_list: hits.flatMap((hit) => nameResult(context, hit)),
          finish_flag: isLast,
          total_number: total,
          server_context: String(start + hits.length),
        };
      }
      const isReady = await Promise.race([
        texts.readAll(space).then(() => true),
        wait(PATIENCE, false, { ref: false }),
      ]);
      if (!isReady) throw new Refusal(resultCodes.searchNotReady);
      // Its hits join those of the names in one list, which goes on as long as there are names.
      return {
        search_result_list: search
          .byText(space, keyword, suffix, pageSize)
          .flatMap((hit) => textResult(context, hit, keyword)),
        finish_flag: isLast,
      };
    },

    FileSearchTipsList: async () => ({ tips_word_list: [] }),
  };
}

function nameResult(context: CommandContext, { kind, id }: SearchHit): SearchResult[] {
  const { folders, files } = context.store;
  const item = kind === 'folder' ? folders.byId(id)! : files.byId(id)!;
  if (!may(context, 'read', item)) return [];
  const found = isFile(item)
    ? { type: FILE_HIT, file_item: fileItem(context, item) }
    : { type: FOLDER_HIT, dir_item: dirItem(context, item) };
  return [{ ...found, search_high_light_info: { summary: '' } }];
}

function textResult(
  context: CommandContext,
  { id, text }: TextHit,
  keyword: string,
): SearchResult[] {
  const file = context.store.files.byId(id)!;
  if (!may(context, 'read', file)) return [];
  const summary = summaryOf(text, keyword);
  return [
    { type: FILE_HIT, file_item: fileItem(context, file), search_high_light_info: { summary } },
  ];
}

/** A short piece of text around the first hit. */
function summaryOf(text: string, keyword: string): string {
  const place = Math.max(0, text.toLowerCase().indexOf(keyword.toLowerCase()));
  const from = Math.max(0, place - 20);
  return text
    .slice(from, place + keyword.length + 60)
    .replace(/\s+/g, ' ')
    .trim();
}
