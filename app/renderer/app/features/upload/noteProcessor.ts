import { store } from '@core/store';
import { namespace } from '@shared/base/console';
import { zvToast } from '@shared/ui';
import { isOutage } from '@transfer/tasks';
import type { FileTask, UploadProcessor } from '@transfer/upload';

/** What the upload of a picture needs of the notes. */
export interface NotePictures {
  /** Gives the picture that stands in notes as `previewUrl` its address. Answers whether any note has it. */
  settle(previewUrl: string, picUrl: string, insertIndex: number): boolean;
  /** Takes the picture that is being uploaded out of the notes. */
  removeUploading(): void;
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

  handleUploadError(task?: FileTask) {
    // It is tried again: the picture may be nowhere else.
    if (task && isOutage(task.getErrorInfo())) return;
    zvToast.error('图片上传出错，请稍后重试');
    pictures?.removeUploading();
    store.dispatchIfLoaded('zvnote/autoSave');
    store.commitIfLoaded('zvnote/setUploadStatus', false);
  },
} satisfies UploadProcessor;
