/**
 * Downloads of the windows through the download engine. `Claims` say which local name belongs to which copy,
 * and are written before anything of a download is: by the same id a copy goes on, or is done.
 */
export { DownloadService } from './downloadService';
