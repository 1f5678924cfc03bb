/*
 * Answers the client's search and its question for tips. A search settles its space and the
 * caller's sight, makes one `Query` of the request, and looks at names, documents or pictures by
 * the request's type. Hits are read in steps, turned into the protocol's items and, in the user's
 * own drive, joined by those of other areas. Where a page ended goes to the client as text and
 * comes back with its next request, so no paging state is kept here. Only running searches for
 * names are remembered, as the other types wait for them.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { within } from '@base/functions';
import {
  resultCodes,
  type CommandMessages,
  type DirItem,
  type FileItem,
  type SearchResult,
} from '@protocol';
import { may, spaceOfHead } from '../commands/access';
import { stepsOf, type CommandContext, type SlowCommands } from '../commands/command';
import { mapInSteps } from '../commands/inSteps';
import { dirItem, fileItem, pathText } from '../commands/items';
import { readInTurns } from '../commands/longAnswer';
import type { DocumentTexts } from '../contents/documentTexts';
import { Refusal } from '../refusal';
import { folderAbove, isFile } from '../rights';
import { keywordPattern } from '../store/keywordPattern';
import type { Steps } from '../store/commits';
import type { HitPlace, Query, Search, SearchHit, TextHit } from '../store/search';
import type { Indexing } from './indexing';
import type { PictureReading } from './pictureReading';
import type { HitPage, HitSource, SearchAreas, SearchPlace } from './searchAreas';

type Answer = CommandMessages['FileSearchbyKeyWord']['answer'];

const SearchType = { names: 0, pictureTexts: 8, pictureTags: 9, documentTexts: 10 } as const;
const SAFEBOX = 1;
const FILE_HIT = 1;
const FOLDER_HIT = 2;
const FIRST_PAGE_SIZE = 50;
/** Whoever pages on may want them all. */
const LATER_PAGE_SIZE = 200;
/**
 * Caps the `count` that a client may ask for.
 */
const MOST_HITS = 10_000;
const LONGEST_KEYWORD = 200;
const TIPS = 5;

/**
 * Clients ask for all types at once, and the user waits for the names: the others begin once those are found.
 * The question for the names may come so many milliseconds later than theirs.
 */
const PAUSE_FOR_NAMES = 30;

/** So long does a search wait for contents that were never read. */
const PATIENCE = 3000;

export function searchCommands(
  areas: SearchAreas,
  documents: DocumentTexts,
  pictures: PictureReading,
  indexing: Indexing,
): SlowCommands {
  // Holds an entry just while a search for names runs. The promises kept here never reject, so a
  // failed search for names doesn't fail those waiting for it.
  const nameSearches = new Map<string, Promise<unknown>>();
  return {
    async FileSearchbyKeyWord(caller, request) {
      const key = `${caller.session} ${request.keyword}`;
      // Type 0 and a missing type both mean names, which wait for nobody.
      if (request.type) {
        await wait(PAUSE_FOR_NAMES);
        await nameSearches.get(key);
      }
      const { space, context } = caller.store.transaction(() =>
        request.location === SAFEBOX ? areas.safebox(caller) : placeOfHead(caller),
      );
      indexing.update();
      const keyword = request.keyword?.trim().slice(0, LONGEST_KEYWORD) ?? '';
      // The context joins one place for the files and one for each area, in the order of
      // `sources`: "1:5:0:7/x" gives "1:5:0:7" for the files and "x" for the first area.
      const [place, ...places] = (request.local_context ?? '').split('/');
      const after = readPlace(place);
      const usual = request.local_context ? LATER_PAGE_SIZE : FIRST_PAGE_SIZE;
      // A `count` of 0 counts as none and gives the usual size.
      const count = Math.min(request.count || usual, MOST_HITS);
      const sight = context.rights.sightOf(context.caller, { space });
      const ending = request.suffix ?? '';
      const query = { space, sight, keyword, ending, after, count };
      const sources = space === context.drive && !query.ending ? areas.sources : [];

      // An empty keyword is itself the value switched on, so it ends in the default like an
      // unknown type: no hits, and finished.
      switch (keyword && (request.type ?? SearchType.names)) {
        case SearchType.names: {
          const answer = inOneState(context, query, (reader) =>
            hitsByName(reader, query, sources, places),
          );
          const forget = () => nameSearches.delete(key);
          // Nothing is awaited on the way here for names, so the entry stands before any search
          // that came later can look for it.
          nameSearches.set(key, answer.then(forget, forget));
          return answer;
        }
        case SearchType.documentTexts: {
          // Whoever pages on has waited already.
          const isReady = request.local_context || (await isSoonDone(documents.readAll(space)));
          return inOneState(context, query, function* (reader) {
            const texts = yield* reader.store.search.byDocumentText(query);
            const page = texts.slice(0, query.count);
            const found = yield* mapInSteps(page, (hit) => resultOf(reader, query, hit));
            const others = yield* hitsIn(sources, 'byText', reader, query, places);
            const hits = [...found, ...others.hits];
            const goesOn = texts.length > page.length || others.hasMore;
            // Refused only with nothing to show. Hits found so far are answered with `is_reading`
            // instead.
            if (!isReady && hits.length === 0) throw new Refusal(resultCodes.searchNotReady);
            // A page without hits hands back the place it was asked with; an empty one would send
            // the client to the start again.
            const next = [placeOf(page.at(-1) ?? after), ...others.places].join('/');
            // Its hits join those of the names in one list, and theirs tell where that ends.
            return {
              search_result_list: hits,
              finish_flag: false,
              server_context: goesOn ? next : '',
              is_reading: !isReady,
            };
          });
        }
        case SearchType.pictureTexts: {
          // Must come before `readTexts`, which does nothing while the program is marked as
          // missing. This call looks again and lifts that mark once it is installed.
          const lacksProgram = await pictures.waitsForProgram();
          pictures.readTexts();
          const page = await inOneState(context, query, (reader) =>
            pageOf(reader, query, (search) => search.byPicture('text', query)),
          );
          // Words read earlier can still be found without the program, so only an empty result is
          // refused.
          if (lacksProgram && page.total_number === 0)
            throw new Refusal(resultCodes.noTextRecognition);
          return page;
        }
        case SearchType.pictureTags:
          // After the patience has run out, the answer holds the pictures whose tags are known by
          // then; the reading goes on.
          await isSoonDone(pictures.readTags());
          return inOneState(context, query, (reader) =>
            pageOf(reader, query, (search) => search.byPicture('tags', query)),
          );
        default:
          return { search_result_list: [], finish_flag: true };
      }
    },

    async FileSearchTipsList(context) {
      const { pictureWords } = context.store;
      const { space } = context.store.transaction(() => placeOfHead(context));
      const isOwn = space === context.drive;
      // Tips come from the user's own drive alone; in any other space the list is empty.
      return { tips_word_list: isOwn ? pictureWords.usualTags(space, TIPS) : [] };
    },
  };
}

/** The answer, with the mark of what it was read from. */
async function inOneState(
  context: CommandContext,
  { space }: Query,
  read: (reader: CommandContext) => Steps<Answer>,
): Promise<Answer> {
  // Taken before the reading: if something changes meanwhile, the answer carries the older mark
  // and can be told to be outdated.
  const change_mark = context.store.changes.searchMarkOf(space);
  return { ...(await readInTurns(context, read)), change_mark };
}

function* hitsByName(
  reader: CommandContext,
  query: Query,
  sources: HitSource[],
  places: string[],
): Steps<Answer> {
  const page = yield* pageOf(reader, query, (search) => search.byName(query));
  const others = yield* hitsIn(sources, 'byName', reader, query, places);
  return {
    search_result_list: [...page.search_result_list, ...others.hits],
    finish_flag: page.finish_flag && !others.hasMore,
    total_number: page.total_number + others.hits.length,
    server_context: [page.server_context, ...others.places].join('/'),
  };
}

/** The next hits of each area. */
function* hitsIn(
  sources: HitSource[],
  find: keyof HitSource,
  reader: CommandContext,
  { keyword, count }: Query,
  places: string[],
): Steps<{ hits: SearchResult[]; places: string[]; hasMore: boolean }> {
  const pages: HitPage[] = [];
  for (const [index, source] of sources.entries()) {
    // An area may answer at once or in steps, and `stepsOf` takes both. Places are matched by
    // index, so `sources` must keep its order between two pages.
    pages.push(
      yield* stepsOf(() => source[find](reader, { keyword, count, place: places[index] })),
    );
  }
  return {
    hits: pages.flatMap(({ hits }) => hits),
    places: pages.map(({ place }) => place),
    hasMore: pages.some(({ hasMore }) => hasMore),
  };
}

function placeOfHead(context: CommandContext): SearchPlace {
  return { space: spaceOfHead(context, 'read').id, context };
}

function isSoonDone(work: Promise<void>): Promise<true | undefined> {
  // Gives `true` if the work ends in time and `undefined` if not.
  const done = work.then(() => true as const);
  return within(done, PATIENCE);
}

/** A page goes on behind the last hit of the one before, whatever has come or gone since. */
function* pageOf(
  reader: CommandContext,
  query: Query,
  find: (search: Search) => Steps<SearchHit[]>,
): Steps<Required<Omit<Answer, 'is_reading' | 'change_mark'>>> {
  // More hits than `count` mean that another page follows; the surplus is cut off and serves only
  // to set `finish_flag`.
  const hits = yield* find(reader.store.search);
  const page = hits.slice(0, query.count);
  const last = page.at(-1);
  return {
    search_result_list: yield* mapInSteps(page, (hit) => resultOf(reader, query, hit)),
    finish_flag: hits.length === page.length,
    total_number: last?.total ?? 0,
    server_context: placeOf(last ?? query.after),
  };
}

/**
 * A file of quality 1, modified at 1700, with id 7 becomes "1:1700:0:7".
 */
function placeOf(hit: HitPlace | undefined): string {
  return hit ? [hit.quality, hit.modified, hit.isFolder, hit.id].join(':') : '';
}

function readPlace(text: string | undefined): HitPlace | undefined {
  if (!text) return undefined;
  // The text comes from the client, so its form is checked before its numbers go into a query. The
  // time may be negative.
  if (!/^\d:-?\d{1,20}:[01]:\d{1,16}$/.test(text)) throw new Refusal(resultCodes.badRequest);
  const [quality, modified, isFolder, id] = text.split(':').map(Number);
  return { quality, modified, isFolder, id };
}

function resultOf(
  context: CommandContext,
  { keyword }: Query,
  { id, isFolder, text }: Pick<TextHit, 'id' | 'isFolder' | 'text'>,
): SearchResult | undefined {
  const { folders, files } = context.store;
  const item = isFolder ? folders.byId(id)! : files.byId(id)!;
  // The hit gives no result, but still counts for the page's place and total, which are taken from
  // the hits themselves.
  if (!may(context, 'read', item)) return undefined;
  const path = pathText(context, folderAbove(item));
  const placed = <Hit extends FileItem | DirItem>(hit: Hit): Hit => ({
    ...hit,
    ext_info: { ...hit.ext_info, path },
  });
  const found = isFile(item)
    ? { type: FILE_HIT, file_item: placed(fileItem(context, item)) }
    : { type: FOLDER_HIT, dir_item: placed(dirItem(context, item)) };
  return { ...found, search_high_light_info: { summary: summaryOf(text ?? '', keyword) } };
}

/** A short piece of text around the first hit. */
export function summaryOf(text: string, keyword: string): string {
  // Without a match, as for a hit by name that has no text, `search` gives -1 and the summary
  // starts at 0. A keyword of 5 characters at 50 gives the piece from 30 to 115. Line breaks
  // between Han characters then vanish, and other white space shrinks to one blank.
  const place = Math.max(0, text.search(keywordPattern(keyword)));
  return text
    .slice(Math.max(0, place - 20), place + keyword.length + 60)
    .replace(/(?<=\p{Script=Han})\r?\n(?=\p{Script=Han})/gu, '')
    .replace(/\s+/g, ' ')
    .trim();
}
