/** Dates of files are Unix milliseconds from 0 up to this; the service refuses others. */
export const latestTime = Date.UTC(10_000, 0);
