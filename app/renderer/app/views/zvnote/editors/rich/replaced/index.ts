import type Quill from 'quill';
import { buildTables } from './buildTables';
import { keepCells } from './keepCells';
import { keepKeysQuick } from './keepKeysQuick';
import { pasteQuickly } from './pasteQuickly';

export { clearCells } from './keepCells';
export { append, empty, enable, endReading } from './readInPieces';

/**
 * Ours in the place of the editor library's inner functions, which no version promises to keep.
 * `libraryVersion.test.ts` fails when there is another one.
 */
export function replaceInnerFunctions(quill: Quill): void {
  keepKeysQuick(quill);
  pasteQuickly(quill);
  buildTables(quill);
  keepCells(quill);
}
