/** The user's team spaces: the store module `team`, and what it holds. */
export { TeamGroup, type TeamGroupRecord } from './teamGroup';
export { TeamMember, type TeamMemberRecord } from './teamMember';
export { teamModule } from './teamModule';
export { TeamNode } from './teamNode';
