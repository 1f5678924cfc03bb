/** Worker programs of the engines, run from the built files or from their sources. */
export { WorkerLink } from './workerLink';
