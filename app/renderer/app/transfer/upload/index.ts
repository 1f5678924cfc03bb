/** From local paths to tasks that upload them, and from stored records back to such tasks. */
export { BelongTask } from './belongTask';
export { FileTask } from './fileTask';
export { LocalFileNode, UPLOAD_CATEGORIES } from './localFileNode';
export { readItems } from './localSelection';
export { sortPaths } from './lookUp';
export { restoreUpload } from './restoreUpload';
export { TreeTask, type UploadTask } from './treeTask';
export { announceNoMore, receiveUploadProgress, uploadEngine } from './uploadEngine';
export type { Finished, NativeOpenOptions, UploadProcessor } from './uploadRegistry';
export { UploadWish, type WishOptions } from './uploadWish';
export { zvUploader, type SubmitOptions } from './zvUploader';
