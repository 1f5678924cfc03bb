/** Cloud files and folders on their way to the local disk. */
export { folderContent } from './downloadOptions';
export type { Finished, ShareProtocolInfo } from './downloadOptions';
export { fetchDocument, fetchVersionsBeside } from './downloadRequests';
export { restoreDownload } from './restoreDownload';
export type { DownloadTask } from './treeTask';
export { zvDownload } from './zvDownload';
