import { writeFile } from 'node:fs/promises';
import { noteMarkup } from './noteMarkup';

export async function writeNoteMarkup(
  target: string,
  type: number,
  content: string,
): Promise<undefined> {
  await writeFile(target, noteMarkup(type, content), { mode: 0o600 });
}
