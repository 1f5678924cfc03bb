/** The worker programs and their sources, seen from the project's root. Built, they lie in `out/workers`. */
export const workerPrograms = {
  digest: 'base/digest/digestWorker.ts',
  upload: 'app/native/upload/uploadWorker.ts',
  videoInfo: 'app/native/upload/videoInfoWorker.ts',
  download: 'app/native/download/downloadWorker.ts',
  driveCache: 'app/native/core/database/driveCacheWorker.ts',
  folderWalk: 'app/main/files/folderWalkWorker.ts',
  pictureWeight: 'app/shell/chromium/pictureWeightWorker.ts',
  reader: 'service/readers/readerProgram.ts',
  contents: 'service/transfer/contentWorker.ts',
} as const;

export type WorkerName = keyof typeof workerPrograms;
