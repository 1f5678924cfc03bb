import { readFileSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { isWebAddress } from '@base/webAddresses';
import type { Store } from '../store';
import { promotionSlots } from '../store/promotions';
import { contentTypeOf } from '../transfer/contentTypes';

export function setNotice(store: Store, [kind = '', ...words]: string[]): string {
  if (kind !== 'bar' && kind !== 'popup') throw new Error(`Expected bar or popup, got "${kind}"`);
  if (words.join() === 'off') {
    store.serviceNotices.withdraw(kind);
    return `There is no ${kind} now.`;
  }
  const [title = '', text = '', link = ''] = kind === 'bar' ? ['', words.join(' ')] : words;
  if (!text) throw new Error(`Expected ${kind === 'bar' ? 'a text' : 'a title and a text'}`);
  if (link) checkAddress(link);
  store.transaction(() => store.serviceNotices.publish({ kind, title, text, link }));
  return `Clients show the ${kind} at their next start.`;
}

export function setPromotion(
  { promotions }: Store,
  [name = '', link = '', content = '']: string[],
  folder: string,
): string {
  const slot = promotionSlots.find((each) => each === name);
  if (!slot) throw new Error(`Expected one of ${promotionSlots.join(', ')}, got "${name}"`);
  if (link === 'off') promotions.remove(slot);
  else if (link) {
    checkAddress(link);
    if (slot === 'link' && !content) throw new Error('Expected the text of the link');
    if (slot === 'link') promotions.put(slot, link, content, null);
    else promotions.put(slot, link, basename(content), readPicture(resolve(folder, content)));
  }
  const shown = promotions.inSlot(slot);
  return shown
    ? `The ${slot} leads to ${shown.link}; ${shown.clicks} clicks`
    : `There is no ${slot}.`;
}

/** What clients do with a film for which somebody comes from its link. */
export function setFilms({ clientSettings }: Store, [choice = '']: string[]): string {
  if (choice !== 'saved' && choice !== 'played') {
    throw new Error(`Expected saved or played, got "${choice}"`);
  }
  if (choice === 'saved') clientSettings.put('VideoJumpSaveShare', '1');
  else clientSettings.remove('VideoJumpSaveShare');
  const what =
    choice === 'saved' ? 'save shared films before they play them' : 'play shared films at once';
  return `From their next start, clients ${what}.`;
}

/** The words of the notice that asks an account to clean up. */
export function setWarning(
  { clientSettings }: Store,
  [title = '', warningText = '']: string[],
): string {
  const key = 'ServiceAjustment_frozen_tips';
  if (title === 'off') clientSettings.remove(key);
  else if (!warningText) throw new Error('Expected a title and a text');
  else clientSettings.put(key, JSON.stringify({ title, warningText }));
  return `Clients show ${title === 'off' ? 'the usual one' : 'it'} from their next start.`;
}

function checkAddress(address: string): void {
  if (!isWebAddress(address)) throw new Error(`Expected a web address, got "${address}"`);
}

function readPicture(path: string): Buffer {
  if (!contentTypeOf(path).startsWith('image/'))
    throw new Error(`Expected a picture, got "${path}"`);
  return readFileSync(path);
}
