/** Cloud files and folders on their way to the local disk. */
export { folderContent } from './downloadOptions';
export type { DownloadOptions, Finished, ShareProtocolInfo } from './downloadOptions';
export { fetchDocument, fetchDownloadInfo, fetchVersionsBeside } from './downloadRequests';
export { restoreDownload, type DownloadTask } from './downloadTasks';
export { zvDownload } from './zvDownload';
