/** Loads any list of the service page by page. */
export { Listing, type ListingSource } from './listing';
export type { ListingPage, PagePlace } from './pageChain';
