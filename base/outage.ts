/** How patiently all parts of the client wait for a service that is away: before each next try, in milliseconds. */
export const outagePauses = [250, 500, 1000, 2000, 4000, 8000, 15_000];

/** Milliseconds for which they go on trying: a service or a router may take minutes to start anew. */
export const LONGEST_OUTAGE = 10 * 60_000;
