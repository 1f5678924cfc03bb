import { inSameEvent, openDialog } from '@shared/ui';
import type { TeamGroup } from './teamGroup';
import type { TeamMember } from './teamMember';

interface Choices {
  groupList?: TeamGroup[];
  memberList?: TeamMember[];
  /** These are there already and can't be chosen. */
  disableGroupList?: TeamGroup[];
  disableMemberList?: TeamMember[];
  /** Adds them somewhere, and answers whether it could. */
  add: (groups: TeamGroup[], members: TeamMember[]) => Promise<boolean>;
}

/** Opens "添加成员". It stays open, with its choice, until `add` has succeeded or the user closes it. */
export async function addTeamMembers({ add, ...choices }: Choices): Promise<void> {
  const { default: TeamAddMemberDialog } = await inSameEvent(import('./TeamAddMemberDialog.vue'));
  await openDialog(TeamAddMemberDialog, (finish: () => void) => ({
    ...choices,
    onClose: () => finish(),
    async onSubmit(groups: TeamGroup[], members: TeamMember[]) {
      if (await add(groups, members)) finish();
    },
  })).answer;
}
