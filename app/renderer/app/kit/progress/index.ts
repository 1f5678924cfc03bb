/** Shows how far operations are: a line for many items, a dialog for one long piece of work. */
export { trackInBox, type BoxedWork } from './trackInBox';
export { trackProgress, type TrackedWork } from './trackProgress';
export { zvProgress } from './zvProgress';
export { zvProgressBox, type ProgressBoxOptions } from './zvProgressBox';
