/*
 * Finds the page address for a previewer and reports how that went. An address that the caller
 * holds is reported and returned at once; otherwise the service is asked and timed. A failed
 * request does not throw: it is reported with its code, told to the user and passed to `refused`,
 * and the result is undefined.
 */
import type { SdkError } from '@bridge';
import { resultCodes } from '@protocol/resultCodes';
import type { FileNode } from '@shared/model/fileNode';
import { downloadUrlService } from '@shared/requests/downloadUrlService';
import { tellFailure } from '@shared/ui';
import { zvAppealDialog } from '../itemNotices';
import type { PreviewOptions } from './previewOptions';
import { reportPreview } from './previewStatistic';

/** The address of the service's page for a document or an archive; none once a failure was told. */
export async function previewAddress(
  node: FileNode,
  options: PreviewOptions,
): Promise<string | undefined> {
  if (options.previewUrl) {
    reportPreview(node, options);
    return options.previewUrl;
  }
  const start = performance.now();
  // The clock counts milliseconds and the report takes seconds, so 1500 becomes 1.5.
  const reportEnd = (ret: number) =>
    reportPreview(node, options, ret, (performance.now() - start) / 1000);
  try {
    const address = await downloadUrlService.getDocPreviewUrl(node);
    reportEnd(0);
    return address;
  } catch (error) {
    reportEnd((error as SdkError).ret);
    tellPreviewFailure(node, error as SdkError);
    options.refused?.(error as SdkError);
    return undefined;
  }
}

export function tellPreviewFailure(node: FileNode, error: SdkError): void {
  if (error.ret === resultCodes.contentBlocked) {
    void zvAppealDialog.show({ fileNodes: [node], error, operation: 'preview' });
  } else tellFailure(error, '预览失败，请重试');
}
