/** Where files lie: the user's drive, the safebox, a shared group, a team. */
export { driveSpace } from './driveSpace';
export { groupSpace } from './groupSpace';
export { placeOf } from './passage';
export { safeboxSpace } from './safeboxSpace';
export type { BatchAnswer, FolderPage, FolderPlace, Space } from './space';
export { registerSpace, spaceOf } from './spaceOf';
export { teamSpace } from './teamSpace';
