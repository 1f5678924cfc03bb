/**
 * Where uploads go: the open folder, the safebox's group, or a folder that the user picks. Another place has a
 * category in `transfer/upload/localFileNode.ts`, which its `uploadContext` names, a processor in `processors.ts`,
 * and its command in `preUpload` of `transfer/upload/uploadEngine.ts`.
 */
export { setNotePictures } from './noteProcessor';
export { createTeller } from './tellOfPlace';
export { initUpload } from './uploadManager';
export { uploadNotePicture } from './uploadNotePicture';
