/**
 * Worker programs of the engines, run from the built files or from their sources. Those for files on a
 * server are processes: they are ended when it is away, and their transfers fail with a `ServerAwayError`.
 */
export { workerScript } from './startWorker';
export { WorkerLink } from './workerLink';
