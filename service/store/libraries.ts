import { DocumentGroup, placeOfEnding, type LibraryPlace } from '@base/fileKinds';

export const onlineGroups = new Map<number, number>([
  [DocumentGroup.text, DocumentGroup.onlineText],
  [DocumentGroup.sheet, DocumentGroup.onlineSheet],
]);

export function libraryOf(filename: string): LibraryPlace {
  return placeOfEnding(extensionOf(filename));
}

/** The part after the last dot in lower case; empty for ".profile" and for names without a dot. */
export function extensionOf(filename: string): string {
  const dot = filename.lastIndexOf('.');
  return dot > 0 ? filename.slice(dot + 1).toLowerCase() : '';
}
