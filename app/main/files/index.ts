/** Local files and folders for the windows, and the one way from cloud names to paths. */
export { cloudPath, CloudNameError, localName } from './cloudPath';
export { FileService, type FileServiceParts } from './fileService';
