/** Finds out into which folder a file manager takes a file that stands for cloud items. */
export type { Placeholder } from './placeholder';
export { Placeholders } from './placeholders';
