/** Downloads of the windows through the download engine. */
export { DownloadService } from './downloadService';
