import { constants } from '@shared/base/constants';
import { report } from '@shared/base/report';
import type { FileNode } from '@shared/model/fileNode';
import type { PreviewOptions } from './previewOptions';

/** `ret` is the code with which the preview's request ended, after that many seconds. */
export function reportPreview(
  node: FileNode,
  { mod, reportType = 'normal' }: Pick<PreviewOptions, 'mod' | 'reportType'>,
  ret = 0,
  seconds = 0,
): void {
  report.statistic({
    appId: constants.APPID,
    reportId: 'cmjn_zyvo_web_report_preview',
    busitype: mod,
    dimensions: [reportType, node.getExt(), String(ret)],
    values: [node.getSize(), seconds],
  });
}
