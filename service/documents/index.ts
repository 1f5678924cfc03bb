import type { ServiceCore, ServicePart } from '../part';
import { showCreator } from './creatorPage';
import { documentOfType, makeDocument } from './makeDocument';

/** Makes empty office documents, for the client's command and for the page `/create`. */
export function startDocuments(core: ServiceCore): ServicePart {
  return {
    slowCommands: {
      async ZyvoDocNewEx(context, { type, pdir_key = '', filename = '' }) {
        const file = await makeDocument(core, context, documentOfType(type), pdir_key, filename);
        const { folders } = core.store;
        const { parent } = folders.byKey(pdir_key)!;
        return {
          doc_item: {
            file_id: file.key,
            name: file.name,
            owner_name: context.account.nickname,
            owner_uin: context.account.uin,
            etime: file.modified,
            pdir_key,
            ppdir_key: parent === null ? undefined : folders.byId(parent)?.key,
            size: file.size,
          },
        };
      },
    },
    async handle(request, response, url) {
      if (request.method !== 'GET' || url.pathname !== '/create') return false;
      await showCreator(core, request, response, url);
      return true;
    },
  };
}
