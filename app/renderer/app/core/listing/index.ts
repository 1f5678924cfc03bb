/** Loads any list of the service page by page. */
export { catchUp, learnMark } from './catchUp';
export { Listing, type ListingSource } from './listing';
export { pageLength, type ListingPage, type PagePlace } from './pageChain';
