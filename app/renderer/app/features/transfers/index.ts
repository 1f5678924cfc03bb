/**
 * The transfer list's store module `manager`: every top-level task, and what is done with them. A new kind of
 * transfer has its queue in `managerModule.ts` and `queuesOf`, and comes back by `restoreTasks.ts`.
 */
export { registerManager } from './managerModule';
export { aliveCount, countOf, queuesOf, type ManagerState } from './summary';
export { causeOf, goOnAfter, hasFailures, wouldFit } from './failures';
export {
  coverName,
  isOfDrive,
  isOffline,
  isOfSafebox,
  isOfTeam,
  isSafeboxGroup,
  wantsPassword,
  type ListedParent,
  type ListedTask,
} from './listedTask';
