import { inSameEvent, openDialog } from '@shared/ui';
import type { TeamGroup } from './teamGroup';
import type { TeamMember } from './teamMember';

interface Choices {
  groupList?: TeamGroup[];
  memberList?: TeamMember[];
  /** These are there already and can't be chosen. */
  disableGroupList?: TeamGroup[];
  disableMemberList?: TeamMember[];
}

/**
 * Opens "添加成员". It stays open, with its choice, until `add` could add that somewhere or the user closes it.
 * The choices have getters, so that whoever has left the team meanwhile leaves the dialog, too.
 */
export async function addTeamMembers(
  choices: Choices,
  add: (groups: TeamGroup[], members: TeamMember[]) => Promise<boolean>,
): Promise<void> {
  const { default: TeamAddMemberDialog } = await inSameEvent(import('./TeamAddMemberDialog.vue'));
  await openDialog(TeamAddMemberDialog, (finish: () => void) =>
    Object.assign(choices, {
      onClose: () => finish(),
      async onSubmit(groups: TeamGroup[], members: TeamMember[]) {
        if (await add(groups, members)) finish();
      },
    }),
  ).answer;
}
