import { ref, type Ref } from 'vue';
import { failureText } from '@shared/base/failureText';
import type { FileNode } from '@shared/model/fileNode';
import { diskOf } from '@shared/requests/diskOf';
import { addressOf } from '@shared/requests/downloadUrlService';
import { toFileItem } from '@shared/requests/itemRecords';
import { zvToast } from '@shared/ui';
import { syncData } from './syncData';

const FAILED = '预览失败，请重试';

/** The address of the service's page for the file; empty until it has come, and after a failure. */
export function usePreviewUrl(fileNode: FileNode): Ref<string> {
  const previewUrl = ref('');
  diskOf(syncData('teamUin'))
    .checkPreviewFile(toFileItem(fileNode))
    .then(
      (answer) => {
        previewUrl.value = addressOf(answer);
        if (!previewUrl.value) zvToast.error(FAILED);
      },
      (error: unknown) => zvToast.error(failureText(error, FAILED)),
    );
  return previewUrl;
}
