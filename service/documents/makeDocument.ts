import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { resultCodes } from '@protocol';
import { requireFolder } from '../commands/access';
import type { Actor } from '../commands/command';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import type { DriveFile } from '../store/files';
import { newKey } from '../store/keys';
import { checkName } from '../store/names';
import { emptyDocuments, type DocumentEnding } from './emptyDocuments';

/** The folder of documents that are being made. */
export const DRAFTS = 'drafts';

/** Puts an empty document into a folder. The name comes without ending; a taken one gets a number. */
export async function makeDocument(
  { dataFolder, intake }: ServiceCore,
  actor: Actor,
  ending: DocumentEnding,
  folderKey: string,
  name: string,
  alongside?: (file: DriveFile) => void,
): Promise<DriveFile> {
  checkName(name);
  requireFolder(actor, 'add', folderKey);
  const path = join(dataFolder, DRAFTS, newKey());
  try {
    await writeFile(path, await emptyDocuments[ending]());
    const file = { path, folderKey, name: `${name}.${ending}`, alongside };
    return await intake.take(actor, { ...file, action: 'made' });
  } finally {
    await rm(path, { force: true });
  }
}

/** The kind of document behind the number by which commands name it. */
export function documentOfType(type = 0): DocumentEnding {
  const ending = (['docx', 'xlsx', 'pptx'] as const)[type - 1];
  if (!ending) throw new Refusal(resultCodes.notAllowed);
  return ending;
}
