/** Shows how far operations are: a line for many items, a dialog for one long piece of work. */
export { trackProgress, zvProgress, type TrackedWork } from '@shared/ui';
export { trackInBox, type BoxedWork } from './trackInBox';
export { zvProgressBox, type ProgressBoxOptions } from './zvProgressBox';
