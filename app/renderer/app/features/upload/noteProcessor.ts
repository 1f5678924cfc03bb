import { store } from '@core/store';
import { namespace } from '@shared/base/console';
import { isOutage, type ErrorInfo } from '@transfer/tasks';
import type { UploadProcessor } from '@transfer/upload';

/** What the upload of a picture needs of the notes. */
export interface NotePictures {
  /** Gives the picture that stands in notes as `previewUrl` its address. Answers whether any note has it. */
  settle(previewUrl: string, picUrl: string, insertIndex: number): boolean;
  /** The picture that is being uploaded can't come into the drive. */
  refuse(failure: ErrorInfo): void;
}

const logger = namespace('manager');
let pictures: NotePictures | undefined;

/** The notes say so when they are loaded. */
export function setNotePictures(notes: NotePictures): void {
  pictures = notes;
}

/** One picture is uploaded at a time: the addresses in the notes' store are its. */
export const noteProcessor = {
  handlePreUploadDone(_task, result) {
    store.commitIfLoaded('zvnote/setPicUrl', result.https_raw_url ?? '');
  },

  handleUploadDone() {
    const previewUrl = store.getters['zvnote/getPreviewUrl'] ?? '';
    const picUrl = store.getters['zvnote/getPicUrl'] ?? '';
    const insertIndex = store.getters['zvnote/getInsertIndex'] ?? 0;
    logger.log('zvNote: 图片上传成功');
    if (pictures?.settle(previewUrl, picUrl, insertIndex))
      store.dispatchIfLoaded('zvnote/autoSave');
    store.commitIfLoaded('zvnote/setUploadStatus', false);
  },

  handleUploadError(task) {
    const failure = task.getErrorInfo();
    // It is tried again.
    if (isOutage(failure)) return;
    pictures?.refuse(failure);
    store.commitIfLoaded('zvnote/setUploadStatus', false);
  },
} satisfies UploadProcessor;
