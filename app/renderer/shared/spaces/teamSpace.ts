import { mapAnswers } from '../requests/answers';
import { namespace as diskServices } from '../requests/diskServices';
import { passage } from './passage';
import { renaming } from './renaming';
import type { Space } from './space';

/** The files of one team, whichever team is current when a request goes out. */
export function teamSpace(teamUin: number): Space {
  const drive = diskServices.ofTeam(teamUin);
  return {
    home: { alias: 'teamFile', path: '/team', name: '全部' },
    hasRecycleBin: true,
    showsInRecent: false,
    uploadContext: { category: 'team', extraInfo: { team_uin: teamUin } },
    downloadContext: { team_uin: teamUin },

    list: ({ dirKey }, loadParams) =>
      mapAnswers(
        drive.fetchDirFileBatchList({ dirKey, loadParams }),
        (batch) => batch.dir_list[0]!,
      ),
    listFolders: ({ dirKey }) =>
      mapAnswers(drive.fetchDirList({ dirKey }), (answer) => answer.dir_list ?? []),
    path: async (dirKey) => (await drive.fetchDirPath({ dirKey })).items ?? [],
    createDir: ({ dirKey, pdirKey }, dirName) =>
      drive.createDir({ pdirKey: dirKey, ppdirKey: pdirKey, dirName, createType: 1 }),
    rename(node, from, to) {
      const { folder, file } = renaming(node, from, to);
      return node.isDir() ? drive.renameDir(folder) : drive.renameFile(file);
    },
    move: (nodes, target) => drive.moveDirFile(passage(nodes, target)),
    copy: (nodes, target) => drive.copyDirFile(passage(nodes, target)),
    remove: (fileNodes) => drive.removeDirFile({ fileNodes }),
    objectionTo(folder, action) {
      if (folder.isRoot()) return `不能将文件${action}团队根目录下`;
      return folder.hasTeamAuth('UPLOAD') ? undefined : `不能将文件${action}这个文件夹`;
    },
  };
}
