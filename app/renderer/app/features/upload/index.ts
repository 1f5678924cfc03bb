/** Where uploads go: the open folder, the safebox's group, or a folder that the user picks. */
export { noteProcessor, setNotePictures } from './noteProcessor';
export { initUpload } from './uploadManager';
export { uploadNotePicture } from './uploadNotePicture';
