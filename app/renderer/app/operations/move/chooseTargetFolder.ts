import { store } from '@core/store';
import { newDriveRoot } from '@features/upload/destinations';
import { FileNode } from '@shared/model/fileNode';
import { driveSpace, type Space } from '@shared/spaces';
import { inSameEvent, openDialog } from '@shared/ui';
import { closeWithSpace } from '../closeWithSpace';

export interface TargetWishes {
  /** The items that are to go there. */
  fileNodes: readonly FileNode[];
  /** The drive when missing. */
  space?: Space;
  /** Where the items are now; `space` when missing. */
  from?: Space;
  /** The top of a tree that nothing else shows; else the one of the space's view. */
  rootNode?: FileNode;
  title?: string;
  /** What the user is about to do, for the dialog's objections; "移动到" when missing. */
  action?: string;
  /** False lets the user choose a folder among or below the items. */
  dirCheck?: boolean;
}

/** Asks for a folder of a space; none when the user gives up. Its view learns of new folders. */
export async function chooseTargetFolder({
  from,
  ...wishes
}: TargetWishes): Promise<FileNode | undefined> {
  const { space = driveSpace, rootNode = newRootOf(space) } = wishes;
  const { default: MoveToDialog } = await inSameEvent(import('./MoveToDialog.vue'));
  const dialog = openDialog(MoveToDialog, (finish: (folder?: FileNode) => void) => ({
    ...wishes,
    space,
    rootNode,
    onMove: finish,
    onClose: finish,
    onCreateDir: (dirInfo, pdirKey) =>
      store.view(space.home.alias).commit('createDir', { dirInfo, pdirKey }),
  }));
  closeWithSpace(from ?? space, dialog);
  return dialog.answer;
}

/** The dialog marks and fills a tree of its own. A team's items are also listed before its files are. */
function newRootOf({ home, downloadContext: { team_uin: uin } }: Space): FileNode {
  const team = uin && store.state.team.teamList.find((each) => each.getTeamUin() === uin);
  const root = team || (store.view(home.alias).rootFolder() ?? newDriveRoot());
  return new FileNode({
    dir_key: root.getId(),
    pdir_key: root.getPdirKey(),
    dir_name: home.name,
    zyvo_team_dir_info: root.getTeamInfo(),
  });
}
