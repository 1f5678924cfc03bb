/** Bytes of a file that may come along with the announcement of its upload. */
export const largestEnclosedContent = 128 * 1024;
