/*
 * Opens the handover dialog for a folder and sends the chosen member to the service as the one who
 * manages it. A refusal is told and leaves the dialog as it is; success closes it, adjusts the
 * user's own level and loads the folder's basic info anew.
 */
import { store } from '@core/store';
import { requestsFor, teamOf, type TeamMember } from '@features/team';
import type { FileNode } from '@shared/model/fileNode';
import { teamAuth } from '@shared/model/teamAuth';
import { choose } from '@shared/requests/choose';
import { dirMemberChange } from '@shared/requests/teamService';
import { inSameEvent, openDialog, tellFailure, zvToast } from '@shared/ui';

interface Delivery {
  dirNode: FileNode;
  /** None when a group holds the folder. */
  curOwnerUin?: number;
}

/** Lets the user choose another owner for a folder. The dialog stays open until the service agrees. */
export async function deliverDirOwner({ dirNode, curOwnerUin }: Delivery): Promise<void> {
  const team = teamOf(dirNode)!;
  const { default: Dialog } = await inSameEvent(
    import('@features/team/DirOwnerHandoverDialog.vue'),
  );
  await openDialog(Dialog, (finish) => ({
    // A getter, so that each read asks the team again and members caught up after a failure can
    // reach the open dialog.
    get memberList() {
      return team.getMembers();
    },
    owner: team.getMember(curOwnerUin ?? ''),
    onClose: () => finish(),
    async onDeliver(member: TeamMember) {
      try {
        await choose<number | undefined>({
          of: `owner ${dirNode.getId()}`,
          from: undefined,
          to: member.getUin(),
          show() {},
          send: () =>
            requestsFor(dirNode).changeDirMember({
              dirKey: dirNode.getId(),
              pdirKey: dirNode.getPdirKey(),
              memberUinList: [member.getUin()],
              authLevel: teamAuth.DIR_MANAGE,
              type: dirMemberChange.changeLevel,
            }),
        });
      } catch (error) {
        // Whoever has left the team meanwhile can't be chosen again.
        void store.dispatch('team/catchUpMembers');
        // Leaving here skips finish and the toast below.
        return tellFailure(error);
      }
      zvToast.ok('移交成功');
      finish();
      // Whoever doesn't manage the team loses the ownership with the handover, so the node gets
      // the lower level at once.
      if (!dirNode.hasTeamAuth('TEAM_MANAGE')) {
        dirNode.setTeamInfo({ auth_level: teamAuth.COPY_MOVE });
      }
      void store.dispatch('teamFile/loadDirBaseInfo', dirNode);
    },
  })).answer;
}
