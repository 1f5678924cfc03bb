/** The user's team spaces: the store module `team`, what it holds, and the dialogs about members. */
export { addTeamMembers } from './addMembers';
export { default as MemberBadge } from './MemberBadge.vue';
export { default as TeamEntryLabel } from './TeamEntryLabel.vue';
export { entryKey, TeamGroup } from './teamGroup';
export { TeamMember } from './teamMember';
export { teamModule } from './teamModule';
export { isCurrentTeam, registerTeamSpaces, spaceInTeam, teamWatermark } from './teamSpaces';
export { TeamNode, teamOf } from './teamNode';
