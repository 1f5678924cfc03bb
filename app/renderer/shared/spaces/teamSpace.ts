/*
 * Binds the disk service to one team through `ofTeam` and offers the same operations as the user's
 * own drive. What it adds is `objectionTo`, which tells in words why a folder won't take some
 * items. That answer comes from the nodes and the manager's name alone, without a request.
 */
import { shownName } from '../base/shownName';
import { mapAnswers } from '../requests/answers';
import { namespace as diskServices } from '../requests/diskServices';
import { passage } from './passage';
import { renaming } from './renaming';
import type { Space } from './space';

/**
 * The files of one team, whichever team is current when a request goes out. Who may not do something
 * is told to ask the `manager`.
 */
export function teamSpace(teamUin: number, manager = ''): Space {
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
    currentPath: async (dirKey) => (await drive.fetchCurrentDirPath({ dirKey })).items ?? [],
    createDir: ({ dirKey, pdirKey }, dirName, merge) =>
      drive.createDir({ pdirKey: dirKey, ppdirKey: pdirKey, dirName, isNew: !merge }),
    rename(node, from, to) {
      const { folder, file } = renaming(node, from, to);
      return node.isDir() ? drive.renameDir(folder) : drive.renameFile(file);
    },
    move: (nodes, target) => drive.moveDirFile(passage(nodes, target)),
    copy: (nodes, target) => drive.copyDirFile(passage(nodes, target)),
    remove: (fileNodes) => drive.removeDirFile({ fileNodes }),
    // The order decides which reason the user reads. Below the root the `UPLOAD` right settles it.
    // At the root the items are looked at before the user's rights, so a file is refused there
    // even to someone with `TEAM_MANAGE`. `undefined` means no objection.
    objectionTo(folder, action, items) {
      if (!folder.isRoot()) {
        return folder.hasTeamAuth('UPLOAD') ? undefined : `不能将文件${action}这个文件夹`;
      }
      // The team's own folders may stand at the top, files may not.
      const mayStandThere = items.every((item) => item.isDir() && item.isBelongTeam());
      // With the action "移动到" this reads "不能将文件移动到团队根目录下". An empty list of items passes, as
      // `every` is true of it.
      if (!mayStandThere) return `不能将文件${action}团队根目录下`;
      if (folder.hasTeamAuth('TEAM_MANAGE')) return undefined;
      return `只有管理员能将文件夹${action}团队根目录下，请联系“${shownName(manager)}”`;
    },
  };
}
