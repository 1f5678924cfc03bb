/** Downloads that the service makes on its own side, as the transfer list follows them. */
export { OfflineFileNode, type ParsedLink } from './offlineFileNode';
export { OfflineTask } from './offlineTask';
export { OfflineTaskQueue } from './offlineTaskQueue';
