import { constants } from '@shared/base/constants';

const blobWorker = canStartBlobWorker();

/** What the page's engine can do. */
export const support = {
  xhr2Upload: () => typeof XMLHttpRequest !== 'undefined' && 'upload' in new XMLHttpRequest(),
  sliceUpload: () =>
    hasReaderAndWorkers() && 'slice' in Blob.prototype && !constants.UA.includes('msie 10.0'),
  channelUpload: () => hasReaderAndWorkers(),
  folderUpload: () =>
    support.sliceUpload() &&
    ((constants.BROWSER_NAME === 'chrome' && !constants.UA.includes('edge')) ||
      constants.BROWSER_NAME === 'webkit'),
  dragUpload: () =>
    !constants.UA.includes('edge') &&
    ['webkit', 'chrome', 'safari', 'firefox'].includes(constants.BROWSER_NAME),
  dndUpload: () => support.dragUpload(),
  offlineDownload: () => typeof FileReader !== 'undefined' && typeof DataView !== 'undefined',
  /** A worker can be started from a script in memory. */
  blobWorker: () => blobWorker,
  webassembly: () => {
    const version = Number(/chrome\/(\d+)/.exec(constants.UA)?.[1] ?? 0);
    const engineFits =
      (constants.BROWSER_NAME === 'chrome' && version > 63) || constants.BROWSER_NAME === 'safari';
    return typeof WebAssembly === 'object' && 'Module' in WebAssembly && engineFits;
  },
};

function hasReaderAndWorkers(): boolean {
  return typeof FileReader !== 'undefined' && typeof Worker !== 'undefined';
}

function canStartBlobWorker(): boolean {
  try {
    const address = URL.createObjectURL(new Blob(['console.log();']));
    new Worker(address).terminate();
    URL.revokeObjectURL(address);
    return true;
  } catch {
    return false;
  }
}
