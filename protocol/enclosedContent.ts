/** Bytes of a file that may come along with the announcement of its upload. */
export const LARGEST_ENCLOSED_CONTENT = 128 * 1024;

/** What is known of a file whose content was read to come along. */
export interface SmallFileFacts {
  sha1: string;
  md5: string;
  size: number;
  /** When the file had this content, in milliseconds. */
  modified: number;
  /** It begins like one, whatever its name. */
  isVideo: boolean;
}
