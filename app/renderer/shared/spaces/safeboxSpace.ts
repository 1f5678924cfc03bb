/*
 * Runs the safebox through the `PERSON` disk service and passes its token from answer to request.
 * `proof` reads the token when a request is built, and `renewing` stores the new one before the
 * caller gets the result. The token itself lives behind `get` and `renew`, so no copy is kept here
 * that could grow old.
 */
import { SortField, type FolderLoadParams } from '@bridge';
import { mapAnswers } from '../requests/answers';
import { unasked } from '../requests/asked';
import { namespace as diskServices } from '../requests/diskServices';
import { passage } from './passage';
import { renaming } from './renaming';
import type { Space } from './space';

const byName = { sortField: SortField.name, sortReverse: true };

/** The safebox. Each request carries the latest safe token, and each answer brings a fresh one. */
export function safeboxSpace(token: { get(): string; renew(fresh: string): void }): Space {
  const drive = diskServices('PERSON');
  const proof = () => ({ safeToken: token.get() });
  // An answer without a token leaves the stored one in place. The answer comes back as it was, so
  // a call can be wrapped where it stands.
  function renewing<Answer extends { safe_token?: string }>(answer: Answer): Answer {
    if (answer.safe_token) token.renew(answer.safe_token);
    return answer;
  }
  const list = (dirKey: string, loadParams: FolderLoadParams = {}) =>
    mapAnswers(
      drive.fetchSafeBoxDirFileBatchList({ dirKey, loadParams, ...proof() }),
      (answer) => renewing(answer).safe_rsp.dir_list[0]!,
    );

  const path = async (dirKey: string) =>
    renewing(await drive.fetchSafeBoxDirPath({ dirKey, ...proof() })).items ?? [];

  return {
    home: { alias: 'safebox', path: '/disk/safebox', name: '保险箱' },
    hasRecycleBin: false,
    showsInRecent: false,
    uploadContext: { category: 'safebox' },
    downloadContext: { safebox: true },
    addressContext: () => ({ safe_token: token.get(), handleResponse: renewing }),

    list: ({ dirKey }, loadParams) => list(dirKey, loadParams),
    listFolders: ({ dirKey }) => mapAnswers(list(dirKey, byName), (page) => page.dir_list ?? []),
    // Asks for the whole folder at once: from 0, with a count that no folder reaches.
    listAll: async (dirKey) =>
      list(dirKey, { ...byName, start: 0, count: Number.MAX_SAFE_INTEGER }),
    path,
    currentPath: (dirKey) => unasked(() => path(dirKey)),
    // The new folder's parent goes out as `pdirKey`, and the token stands beside `safeReq`, not in
    // it.
    async createDir({ dirKey }, dirName, merge) {
      const safeReq = { pdirKey: dirKey, dirName, isNew: !merge };
      return renewing(await drive.createSafeBoxDir({ safeReq, ...proof() })).safe_rsp;
    },
    async rename(node, from, to) {
      const { folder, file } = renaming(node, from, to);
      if (node.isDir()) renewing(await drive.renameSafeBoxDir({ ...folder, ...proof() }));
      else renewing(await drive.renameSafeBoxFile({ ...file, ...proof() }));
    },
    // Without a `safe_rsp` the caller gets an empty batch, which names no item as done or failed.
    async move(nodes, target) {
      const answer = await drive.moveSafeBoxDirFile({ ...passage(nodes, target), ...proof() });
      return renewing(answer).safe_rsp ?? {};
    },
    async moveOut(nodes, target) {
      const answer = await drive.moveFileOutFromSafeBox({ ...passage(nodes, target), ...proof() });
      return renewing(answer).safe_rsp ?? {};
    },
    remove: async (fileNodes) =>
      renewing(await drive.removeSafeBoxDirFile({ fileNodes, ...proof() })).safe_rsp ?? {},
  };
}
