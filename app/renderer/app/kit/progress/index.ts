/** A dialog that shows how far one long piece of work is. */
export { trackInBox, type BoxedWork } from './trackInBox';
export { zvProgressBox } from './zvProgressBox';
