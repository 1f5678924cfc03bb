/*
 * Turns the words of an order about one account into work: showing it, setting its space or state,
 * or dropping its independent password. Each exported function first takes its words out of the
 * shared list with `splice`, and returns a closure that does the rest. Orders that change
 * something also find the account and check their words in the first step, so a bad word throws
 * before any write. Words left in the list are the caller's to refuse, which must happen before
 * the closure runs.
 */
import { sizeText } from '@base/sizeText';
import { AccountStatus } from '@protocol/accountStatus';
import type { Store } from '../store';
import type { Account } from '../store/accounts';
import type { Steps } from '../store/commits';
import { ITEMS_OF_STEP } from '../store/folders';
import type { Space } from '../store/spaces';
import type { Work } from './order';

const USUAL_CLEANUP_DAYS = '90';

export function describeAccount(store: Store, words: string[]): Work {
  const [name = ''] = words.splice(0, 1);
  // The name is looked up when the work runs, so an unknown account fails there and not while the
  // words are read.
  return () => describe(store, name);
}

function describe(store: Store, name: string): string {
  const { uin, total_space: total } = findAccount(store, name);
  const { user_status: status, left_cleaning_days: days } = store.accountStates.of(uin);
  // The table goes from name to number, so the name is searched by its value. The `!` relies on
  // every stored status being in the table.
  const [state] = Object.entries(AccountStatus).find(([, number]) => number === status)!;
  const left = status === AccountStatus.cleanup ? `, ${days} days left` : '';
  return `${name}: ${sizeText(store.spaces.usedBy(uin))} of ${sizeText(total)} used; ${state}${left}`;
}

export function setSpace(store: Store, words: string[]): Work {
  const [name = '', size = ''] = words.splice(0, 2);
  const { uin } = findAccount(store, name);
  // "2GB" gives the count 2 and the unit G at index 3, so 2 * 1024 ** 3 = 2147483648 bytes; "500"
  // has no unit, index 0, and stays 500. Text that doesn't match leaves the count undefined, which
  // becomes NaN and fails the check below, as does anything from 8192TB (2 ** 53) up.
  const [, count, unit = ''] = /^(\d+(?:\.\d+)?) ?([KMGT])?B?$/.exec(size.toUpperCase()) ?? [];
  const bytes = Math.round(Number(count) * 1024 ** ['', 'K', 'M', 'G', 'T'].indexOf(unit));
  if (!Number.isSafeInteger(bytes)) throw new Error(`Expected a size such as 2GB, got "${size}"`);
  return () => {
    store.transaction(() => {
      // A state that has ended must not come back with a smaller space.
      const { user_status: status } = store.accountStates.of(uin);
      // Must come before the new size is set: it stores the state as judged by the old space.
      if (status === AccountStatus.normal) store.accountStates.set(uin, status);
      store.accounts.setTotalSpace(uin, bytes);
    });
    return describe(store, name);
  };
}

export function setState(store: Store, words: string[]): Work {
  const [name = '', state = ''] = words.splice(0, 2);
  const { uin } = findAccount(store, name);
  // `in` would also accept inherited names such as "toString".
  if (!Object.hasOwn(AccountStatus, state)) {
    throw new Error(`Expected one of ${Object.keys(AccountStatus).join(', ')}, got "${state}"`);
  }
  // Other states take no second word, so the "30" of "state mira normal 30" stays in the list and
  // is refused.
  const [detail = ''] = state === 'cleanup' || state === 'reset' ? words.splice(0, 1) : [];
  // No word means 90 days. "soon" becomes NaN and is refused with 0, fractions and 10000 or more.
  const days = state === 'cleanup' ? Number(detail || USUAL_CLEANUP_DAYS) : 0;
  if (state === 'cleanup' && !(Number.isInteger(days) && days > 0 && days < 10_000)) {
    throw new Error(`Expected a number of days, got "${detail}"`);
  }
  if ((state === 'cleanup' || state === 'frozen') && store.accountStates.bytesOver(uin) <= 0) {
    throw new Error(`"${name}" is not over its space, so that state would end at once.`);
  }
  if (state === 'reset' && detail !== 'delete-all-files') {
    throw new Error(
      `This deletes the files and notes of "${name}" for good. To do so, add: delete-all-files`,
    );
  }
  const status = AccountStatus[state as keyof typeof AccountStatus];
  return async () => {
    // Clearing comes first: if it throws, the state is not written.
    if (state === 'reset') await clearAll(store, uin);
    store.transaction(() => store.accountStates.set(uin, status, days));
    return describe(store, name);
  };
}

/**
 * Not one transaction: the spaces are emptied in slices, one after the other, and the notes follow
 * together at the end.
 */
async function clearAll(store: Store, uin: number): Promise<void> {
  for (const space of privateSpaces(store, uin)) await store.commits.inSlices(clear(store, space));
  store.transaction(() => {
    store.notes.clearAll(uin);
    store.notePictures.removeWaiting(uin);
    store.noteGroups.removeAll(uin);
  });
}

/** Its owner has forgotten it, and nothing else opens their client. */
export function removePassword(store: Store, words: string[]): Work {
  const [name = '', choice = ''] = words.splice(0, 2);
  const { uin } = findAccount(store, name);
  if (choice !== 'off') throw new Error(`To take the independent password away, add: off`);
  return () => {
    // The password and the tickets it has opened go together, or such a ticket would outlive its
    // password.
    store.transaction(() => {
      store.accounts.setIndependentPassword(uin, null);
      store.tickets.endAll('independent password', uin);
    });
    return `"${name}" has no independent password now.`;
  };
}

function findAccount({ accounts }: Store, name: string): Account {
  // A prefix is cut for its own kind alone: "kesh:mira" is sought as "mira" among kesh, but
  // unchanged among tolli. A bare name held by both kinds gives two hits, which is refused below.
  const found = (['kesh', 'tolli'] as const).flatMap(
    (kind) => accounts.byName(kind, name.replace(new RegExp(`^${kind}:`), '')) ?? [],
  );
  if (found.length === 0) throw new Error(`There is no account "${name}"`);
  if (found.length > 1) throw new Error(`Say "kesh:${name}" or "tolli:${name}"`);
  return found[0];
}

/** Not those in which others keep files too. */
function privateSpaces({ database }: Store, uin: number): Space[] {
  return database
    .prepare<[number], Space>(
      "SELECT * FROM spaces WHERE owner = ? AND kind IN ('drive', 'safebox')",
    )
    .all(uin);
}

/**
 * Folders go into the recycle bin first, then the loose files in batches, and the bin is emptied
 * last. Both loops read from offset 0 again, because what was moved has left the list; a growing
 * offset would skip items.
 */
function* clear({ folders, files, recycleBin }: Store, { id, top_folder: top }: Space): Steps {
  while (folders.count(top) > 0)
    yield* recycleBin.putFolder(folders.list(top, 'none', false, 0, 1)[0], 0);
  while (files.count(top) > 0) {
    for (const file of files.list(top, 'none', false, 0, ITEMS_OF_STEP))
      recycleBin.putFile(file, 0);
    yield;
  }
  yield* recycleBin.clearAll(id);
  yield* recycleBin.free(id);
}
