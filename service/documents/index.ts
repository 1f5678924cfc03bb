/*
 * Joins the two ways to a new document: the client's command and the page, which both end in
 * `makeDocument`. The command answers with a `DocItem` built from the finished file, while the
 * page leaves its answer to `showCreator`.
 */
import type { DocItem } from '@protocol';
import type { CommandContext } from '../commands/command';
import { freshFolder } from '../freshFolder';
import type { ServiceCore, ServicePart } from '../part';
import { forMembers } from '../site/member';
import { pageRoads } from '../site/visit';
import type { DriveFile } from '../store/files';
import { showCreator, type UnseenDocuments } from './creatorPage';
import { documentOfType, DRAFTS, makeDocument } from './makeDocument';

/** Makes empty office documents, for the client's command and for the page `/create`. */
export function startDocuments(core: ServiceCore): ServicePart {
  // `makeDocument` writes its drafts into this folder without creating it, so this has to come
  // before the first request.
  freshFolder(core.dataFolder, DRAFTS);
  // Shared by GET and POST, so that a reload finds the document whichever of them made it.
  const unseen: UnseenDocuments = new Map();
  return {
    slowCommands: {
      async ZyvoDocNewEx(context, { type, pdir_key = '', filename = '' }) {
        // Type 1 gives `docx`; a missing type counts as 0 and is refused before anything is
        // written.
        const ending = documentOfType(type);
        const answerOf = (file: DriveFile) => ({ doc_item: docItem(context, file, pdir_key) });
        // Passed along with the file to `intake`, so that the answer to keep is the same as the
        // one returned below.
        const keep = (file: DriveFile) => context.keepAnswer(answerOf(file));
        return answerOf(await makeDocument(core, context, ending, pdir_key, filename, keep));
      },
    },
    roads: pageRoads(core, {
      'GET /create': forMembers((visit, member) => showCreator(visit, member, unseen)),
      'POST /create': forMembers((visit, member) => showCreator(visit, member, unseen)),
    }),
  };
}

function docItem({ store, account }: CommandContext, file: DriveFile, pdir_key: string): DocItem {
  // The folder is known to exist, as `makeDocument` has just put the file into it. A folder
  // without a parent leaves `ppdir_key` undefined.
  const { parent } = store.folders.byKey(pdir_key)!;
  return {
    file_id: file.key,
    name: file.name,
    owner_name: account.nickname,
    owner_uin: account.uin,
    etime: file.modified,
    pdir_key,
    ppdir_key: parent === null ? undefined : store.folders.byId(parent)?.key,
    size: file.size,
  };
}
