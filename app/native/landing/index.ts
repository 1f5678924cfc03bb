/**
 * Finds out into which folder a file manager takes a file that stands for cloud items: no file manager tells
 * it. It is asked to move a small `Placeholder`, which is held open, so the system names its new place.
 * Moves to another disk, and file managers that copy all the same, are searched for. What was cut leaves the
 * cloud once it has arrived unchanged.
 */
export type { Placeholder } from './placeholder';
export { Placeholders } from './placeholders';
