/** Worker programs of the engines, run from the built files or from their sources. */
export { workerScript } from './startWorker';
export { WorkerLink } from './workerLink';
