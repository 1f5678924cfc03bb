/** Uploads of the windows through the upload engine. */
export { ProgressBatch } from './progressBatch';
export { systemFacts } from './systemFacts';
export { UploadService } from './uploadService';
