/** Bytes of a file that may come along with the announcement of its upload. */
export const LARGEST_ENCLOSED_CONTENT = 128 * 1024;
