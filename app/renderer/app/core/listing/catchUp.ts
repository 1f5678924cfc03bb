import type { ItemHolder, ListItem } from '@shared/model/listItem';
import { namespace as diskServices } from '@shared/requests/diskServices';
import type { Listing } from './listing';

/** The latest mark of each space, by the key of its top folder, and since when it is known. */
const marks = new Map<string, { mark: string; since: number }>();

/** The service has told the mark of a space. What is listed from now on is at least as new. */
export function learnMark(topFolder: string, mark: string): void {
  if (marks.get(topFolder)?.mark !== mark) {
    marks.set(topFolder, { mark, since: performance.now() });
  }
}

const questions = new Map<string, Promise<string | undefined>>();

/** Several may want to know at once; a failure counts as no news. */
function askForMark(topFolder: string): Promise<string | undefined> {
  const question =
    questions.get(topFolder) ??
    diskServices('PERSON')
      .fetchSpaceMark(topFolder)
      .catch(() => undefined)
      .finally(() => questions.delete(topFolder));
  questions.set(topFolder, question);
  return question;
}

/** What was asked for with this very visit can't lack anything. */
const ONE_VISIT = 200;

/**
 * The user comes to a view, or back to the window, or something has changed that the view can't take in by
 * itself. Lists at once what was never listed, and anew what has changed since it was; answers whether it did.
 * Where nothing has, that costs one short question.
 */
export async function catchUp<Item extends ListItem, Holder extends ItemHolder<Item>>(
  listing: Listing<Item, Holder>,
  holder: Holder | undefined,
  topFolder: string | null | undefined,
): Promise<boolean> {
  if (!holder || !topFolder) return false;
  if (!listing.lists(holder)) {
    await listing.load(holder);
    return true;
  }
  if (listing.loading && performance.now() - listing.beganAt < ONE_VISIT) return false;
  await listing.settled();
  const { beganAt } = listing;
  const mark = await askForMark(topFolder);
  if (mark === undefined) return false;
  learnMark(topFolder, mark);
  const isWanted = listing.lists(holder) && !listing.loading && listing.beganAt === beganAt;
  const hasChanged = isWanted && marks.get(topFolder)!.since > beganAt;
  if (hasChanged) await listing.load(holder, false);
  return hasChanged;
}
