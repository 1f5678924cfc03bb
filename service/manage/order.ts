import type { Store } from '../store';

/** What an order does once all its words are understood. */
export type Work = () => string | Promise<string>;

/**
 * Takes the words that it needs out of the list, changes nothing yet, and answers its work. Files are named as
 * seen from the folder in which the order was given.
 */
export type Order = (store: Store, words: string[], folder: string) => Work;
