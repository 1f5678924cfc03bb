/**
 * Unix milliseconds as the system's calls for a file's dates want them. These cut off what a fraction
 * lacks as a number, and each copy of a file would be a millisecond older than the last.
 */
export function inSeconds(time: number): number {
  return (time + 0.001) / 1000;
}
