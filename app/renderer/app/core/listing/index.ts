/**
 * Loads any list of the service page by page, and keeps it up to date: `ViewPage` calls its view's `catchUp`
 * whenever the user comes to it, or the user, the network or the service is back. That lists at once what
 * never was, and else asks for the mark of the space and lists anew only when it is another one than before.
 */
export { catchUp, learnMark } from './catchUp';
export { Listing, type ListingSource } from './listing';
export { handMoves } from './movingHand';
export { pageLength, type ListingPage, type PagePlace } from './pageChain';
