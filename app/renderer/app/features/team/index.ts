/**
 * The user's team spaces: the store module `team`, what it holds, and the dialogs about members.
 * `control.diskMode` tells whether a team or the drive is shown. A refusal that an outsider would get leads
 * out of a lost team (`teamRefusals.ts`). A team's transfers carry its uin and ask by `driveOf(teamUin)`:
 * another team may be shown by then.
 *
 * Watermarks: the service draws them over documents and links (`service/viewer/watermark.ts`), the client over a
 * team's pictures and films (`teamWatermark`).
 */
export { addTeamMembers } from './addMembers';
export { default as MemberBadge } from './MemberBadge.vue';
export { default as TeamEntryLabel } from './TeamEntryLabel.vue';
export { entryKey, TeamGroup } from './teamGroup';
export { requestsFor } from './requestsFor';
export { TeamMember } from './teamMember';
export { teamModule } from './teamModule';
export { isCurrentTeam, registerTeamSpaces, spaceInTeam, teamWatermark } from './teamSpaces';
export { TeamNode, teamOf } from './teamNode';
