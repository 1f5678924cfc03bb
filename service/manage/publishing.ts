/*
 * Reads the orders that change what clients show: notices, promotions, the handling of shared
 * films and the warning about space. Words, addresses and pictures are checked while the order is
 * read, and the store is written in the returned work. "off" takes an entry away where an order
 * has one, and words after it are left in the list for the caller to refuse or are read as text.
 */
import { readFileSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { isWebAddress } from '@base/webAddresses';
import type { Store } from '../store';
import { promotionSlots } from '../store/promotions';
import { contentTypeOf } from '../transfer/contentTypes';
import type { Work } from './order';

export function setNotice(store: Store, words: string[]): Work {
  const [kind = ''] = words.splice(0, 1);
  if (kind !== 'bar' && kind !== 'popup') throw new Error(`Expected bar or popup, got "${kind}"`);
  // True when "off" is the one word left. "notice bar off now" is therefore a bar that reads "off
  // now".
  if (words.join() === 'off') {
    words.pop();
    return () => {
      store.serviceNotices.withdraw(kind);
      return `There is no ${kind} now.`;
    };
  }
  // A bar has no title and takes all remaining words as its text, so quotes are not needed. A
  // popup takes three at most, and its title and text need quotes if they hold spaces.
  const [title = '', text = '', link = ''] =
    kind === 'bar' ? ['', words.splice(0).join(' ')] : words.splice(0, 3);
  if (!text) throw new Error(`Expected ${kind === 'bar' ? 'a text' : 'a title and a text'}`);
  if (link) checkAddress(link);
  return () => {
    store.transaction(() => store.serviceNotices.publish({ kind, title, text, link }));
    return `Clients show the ${kind} at their next start.`;
  };
}

export function setPromotion({ promotions }: Store, words: string[], folder: string): Work {
  const [name = '', link = ''] = words.splice(0, 2);
  // Finding the word in the list also narrows its type from any string to a slot.
  const slot = promotionSlots.find((each) => each === name);
  if (!slot) throw new Error(`Expected one of ${promotionSlots.join(', ')}, got "${name}"`);
  // Looks the slot up when called, so after `put` or `remove` it tells the new state; without a
  // link it is the whole work.
  const tell = () => {
    const shown = promotions.inSlot(slot);
    return shown
      ? `The ${slot} leads to ${shown.link}; ${shown.clicks} clicks`
      : `There is no ${slot}.`;
  };
  if (!link) return tell;
  if (link === 'off') {
    return () => {
      promotions.remove(slot);
      return tell();
    };
  }
  checkAddress(link);
  const [content = ''] = words.splice(0, 1);
  if (slot === 'link' && !content) throw new Error('Expected the text of the link');
  // The picture is read now and not in the work, so a file that is missing fails the order before
  // anything changes. A relative path counts from the folder in which the order was given.
  const picture = slot === 'link' ? null : readPicture(resolve(folder, content));
  return () => {
    promotions.put(slot, link, picture ? basename(content) : content, picture);
    return tell();
  };
}

/** What clients do with a film for which somebody comes from its link. */
export function setFilms({ clientSettings }: Store, words: string[]): Work {
  const [choice = ''] = words.splice(0, 1);
  if (choice !== 'saved' && choice !== 'played') {
    throw new Error(`Expected saved or played, got "${choice}"`);
  }
  return () => {
    // Playing at once is the state without the setting, so "played" removes the key and stores no
    // opposite value.
    if (choice === 'saved') clientSettings.put('VideoJumpSaveShare', '1');
    else clientSettings.remove('VideoJumpSaveShare');
    const what =
      choice === 'saved' ? 'save shared films before they play them' : 'play shared films at once';
    return `From their next start, clients ${what}.`;
  };
}

/** The words of the notice that asks an account to clean up. */
export function setWarning({ clientSettings }: Store, words: string[]): Work {
  // Stored as a setting under exactly this spelling; putting and removing must use the same key.
  const key = 'ServiceAjustment_frozen_tips';
  const [title = ''] = words.splice(0, 1);
  if (title === 'off') {
    return () => {
      clientSettings.remove(key);
      return 'Clients show the usual one from their next start.';
    };
  }
  const [warningText = ''] = words.splice(0, 1);
  // A title alone ends here too, since the text is then empty.
  if (!warningText) throw new Error('Expected a title and a text');
  return () => {
    clientSettings.put(key, JSON.stringify({ title, warningText }));
    return 'Clients show it from their next start.';
  };
}

/**
 * Refuses "javascript:alert(1)", for example, which clients would otherwise get as a link.
 */
function checkAddress(address: string): void {
  if (!isWebAddress(address)) throw new Error(`Expected a web address, got "${address}"`);
}

function readPicture(path: string): Buffer {
  // Checked by the path before reading: "notes.html" is refused without being opened.
  if (!contentTypeOf(path).startsWith('image/'))
    throw new Error(`Expected a picture, got "${path}"`);
  return readFileSync(path);
}
