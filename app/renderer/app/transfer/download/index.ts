/**
 * Cloud files and folders on their way to the local disk. A tree is looked through again when its size is
 * another, and a retry lists the folders anew in which something is gone. A local folder that was moved away
 * while it came down fails, and a retry begins with all of it.
 *
 * After a crash `restoreDownload` makes the tasks anew from their records, and a folder whose children weren't
 * all recorded is listed again. What has come by then is known by the claims of `app/main/download`.
 */
export { folderContent } from './downloadOptions';
export type { Finished, ShareProtocolInfo } from './downloadOptions';
export { fetchAddress } from './downloadRequests';
export { restoreDownload } from './restoreDownload';
export type { DownloadTask } from './treeTask';
export { zvDownload } from './zvDownload';
