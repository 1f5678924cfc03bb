/*
 * Finds the function for an order's first word, lets it read the other words, and runs the work it
 * answers. Failures are thrown as errors whose message is meant for the person who gave the order.
 * Between reading and running lies one check on leftover words, which holds for all orders because
 * they take what they use out of the same array.
 */
import { Appeals } from '../appeals/appeals';
import type { Store } from '../store';
import { describeAccount, removePassword, setSpace, setState } from './accounts';
import { setNetwork } from './network';
import type { Order } from './order';
import { setFilms, setNotice, setPromotion, setWarning } from './publishing';

/**
 * Also the error message when the first word is missing or names no order.
 */
const usage = `npm run manage …
  account <account>                       its space and state
  space <account> <size>                  such as 500MB or 2TB
  state <account> normal | cleanup [days] | frozen
  state <account> reset delete-all-files  clears its drive and safebox for good
  password <account> off                  takes a forgotten independent password away
  network on | <address> | off            whether other machines reach the service
  notice bar <text>                       one line above everybody's files
  notice popup <title> <text> [link]      a small page over the window, once
  notice bar | popup off
  promotion link <address> <text>         a link beside the account
  promotion box | card <address> <picture file>
  promotion link | box | card [off]       its clicks, or its end
  films saved | played                    clients save a shared film before they play it, or don't
  warning <title> <text>                  to accounts over their space; $LINK$ stands for their days
  warning off                             the usual one
  feedback                                what people wrote last, with their appeals
An account whose name both kinds have is "kesh:<name>" or "tolli:<name>".`;

/**
 * A Map has no inherited keys, so a word such as "constructor" finds nothing and gets the usage.
 */
const orders = new Map<string, Order>([
  ['account', describeAccount],
  ['space', setSpace],
  ['state', setState],
  ['password', removePassword],
  ['network', setNetwork],
  ['notice', setNotice],
  ['promotion', setPromotion],
  ['films', setFilms],
  ['warning', setWarning],
  ['feedback', (store) => () => listFeedback(store)],
]);

/** Carries out an order of whoever runs the service, and answers what to tell them. */
export async function manage(
  store: Store,
  [name = '', ...words]: string[],
  folder = process.cwd(),
): Promise<string> {
  const order = orders.get(name);
  if (!order) throw new Error(usage);
  const work = order(store, words, folder);
  // This has to stand before `work()`, while nothing has changed yet. With "space mira 2 GB" the
  // order takes "mira" and "2", and the "GB" left here stops it, instead of a space of 2 bytes
  // being set.
  if (words.length > 0) {
    const rest = words.join(' ');
    throw new Error(`"${name}" has no use for "${rest}". Words that belong together need quotes.`);
  }
  return work();
}

/**
 * Appeals are given the shape of letters so that both sort into one list, newest first. The
 * pattern at the end reads as "a control character other than a line break"; each of these becomes
 * a space.
 */
function listFeedback({ feedback, accounts, database }: Store): string {
  const appeals = new Appeals(database, Date.now)
    .newest()
    .map(({ subject, reason, ...appeal }) => ({
      ...appeal,
      subject: `申诉 ${subject}`,
      text: reason,
      contact: '',
    }));
  const letters = [...feedback.newest(), ...appeals].sort((a, b) => b.created - a.created);
  const texts = letters.map(({ uin, subject, text, contact, created }) => {
    // A letter without a uin, or whose account is no longer found, falls back to its contact, and
    // to "unknown" if that is empty too.
    const sender = [uin && accounts.byUin(uin)?.name, contact].filter(Boolean).join(', ');
    return `${new Date(created).toISOString()} (${sender || 'unknown'}): ${subject}\n${text}`;
  });
  // Strangers wrote this, and a terminal would obey its control characters.
  return texts.join('\n\n').replace(/[^\P{Cc}\n]/gu, ' ') || 'Nobody has written.';
}
