/** The user's preferences, kept in the storage of a page that is never shown. */
export { Preferences } from './preferences';
export { WorkerService } from './workerService';
