/** What the view of shared groups and the dialog that chooses one have in common. */
export { createGroup, fetchGroups, shownMembers, unnamedGroup } from './groupNodes';
export { default as MemberMosaic } from './MemberMosaic.vue';
export { default as MemberPicture } from './MemberPicture.vue';
export { default as NewGroupField } from './NewGroupField.vue';
export { userAsMember } from './userAsMember';
