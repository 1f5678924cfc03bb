import { ref, type Ref } from 'vue';
import type { FileNode } from '@shared/model/fileNode';
import { driveOf } from '@shared/requests/diskServices';
import { addressOf } from '@shared/requests/downloadUrlService';
import { tellFailure, zvToast } from '@shared/ui';
import { syncData } from './syncData';

const FAILED = '预览失败，请重试';

/** The address of the service's page for the file; empty until it has come, and after a failure. */
export function usePreviewUrl(fileNode: FileNode): Ref<string> {
  const previewUrl = ref('');
  driveOf(syncData('teamUin'))
    .fetchDocPreviewInfo({ fileNode })
    .then(
      (answer) => {
        previewUrl.value = addressOf(answer);
        if (!previewUrl.value) zvToast.error(FAILED);
      },
      (error: unknown) => tellFailure(error, FAILED),
    );
  return previewUrl;
}
