/*
 * Turns the calls of a `Space` into requests of the `PERSON` disk service. `renaming` and
 * `passage` shape the keys on the way out, and lists and paths are unwrapped on the way back. It
 * holds no state of its own, so one constant is enough.
 */
import { mapAnswers } from '../requests/answers';
import { namespace as diskServices } from '../requests/diskServices';
import { passage } from './passage';
import { renaming } from './renaming';
import type { Space } from './space';

/**
 * Looked up at the time of a call, so loading this module asks for no service yet.
 */
const drive = () => diskServices('PERSON');

/** The user's own drive. */
export const driveSpace: Space = {
  home: { alias: 'disk', path: '/disk', name: '全部' },
  hasRecycleBin: true,
  showsInRecent: true,
  uploadContext: { category: 'disk' },
  downloadContext: {},

  list: ({ dirKey }, loadParams) =>
    mapAnswers(
      drive().fetchDirFileBatchList({ dirKey, loadParams }),
      (batch) => batch.dir_list[0]!,
    ),
  listFolders: ({ dirKey }) =>
    mapAnswers(drive().fetchDirList({ dirKey }), (answer) => answer.dir_list ?? []),
  path: async (dirKey) => (await drive().fetchDirPath({ dirKey })).items ?? [],
  currentPath: async (dirKey) => (await drive().fetchCurrentDirPath({ dirKey })).items ?? [],
  // Keys move up one level: the folder that takes the new one goes out as `pdirKey`, and its own
  // parent as `ppdirKey`.
  createDir: ({ dirKey, pdirKey }, dirName, merge) =>
    drive().createDir({ pdirKey: dirKey, ppdirKey: pdirKey, dirName, isNew: !merge }),
  rename(node, from, to) {
    const { folder, file } = renaming(node, from, to);
    return node.isDir() ? drive().renameDir(folder) : drive().renameFile(file);
  },
  move: (nodes, target) => drive().moveDirFile(passage(nodes, target)),
  copy: (nodes, target) => drive().copyDirFile(passage(nodes, target)),
  remove: (fileNodes) => drive().removeDirFile({ fileNodes }),
};
