/**
 * From local paths to tasks that upload them, and from stored records back to such tasks. They get all else
 * from an `UploadEngine`; `features/upload` knows the destinations.
 *
 * What is dropped, pasted or chosen in one go is an `UploadWish`: listed and recorded like a task from the
 * first moment, until `carryOut` has found the paths, asked the user's questions and put tasks in its place.
 *
 * Other machines delete folders. Those that an upload goes into are made again when the user gives it or tries it
 * again, and never without them: once it has found its place it fails, and a retry begins with all of it.
 */
export { BelongTask } from './belongTask';
export { FileTask } from './fileTask';
export { LocalFileNode, UPLOAD_CATEGORIES } from './localFileNode';
export { readItems } from './localSelection';
export { sortPaths } from './lookUp';
export { restoreUpload } from './restoreUpload';
export type { UploadTask } from './treeTask';
export { endPreUploads, receiveUploadProgress, uploadEngine } from './uploadEngine';
export type { Finished, NativeOpenOptions, UploadProcessor } from './uploadRegistry';
export { UploadWish, type WishOptions } from './uploadWish';
export { zvUploader, type SubmitOptions } from './zvUploader';
