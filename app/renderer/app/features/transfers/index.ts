/** The transfer list's store module `manager`: every top-level task, and what is done with them. */
export { registerManager } from './managerModule';
export type { ManagerState } from './summary';
export {
  coverName,
  isOfDrive,
  isOffline,
  isOfTeam,
  isSafeboxGroup,
  wantsPassword,
  type ListedParent,
  type ListedTask,
} from './listedTask';
