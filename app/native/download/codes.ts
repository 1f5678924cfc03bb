/*
 * Pairs a code with a text for each way a download can fail, built anew at each call.
 */
import { TransferError } from '../transfer';

/** The download's own failures. Texts reach the user. */
export const downloadFailures = {
  cannotWrite: () => new TransferError(30302, '文件写入失败'),
  diskFull: () => new TransferError(-8004, '磁盘空间不足，请清理后重试'),
  nameTaken: () => new TransferError(-8005, '已有同名文件，请重试'),
  badName: () => new TransferError(30122, '文件名异常'),
  blocked: () => new TransferError(-329215, '文件包含违规内容，无法下载'),
  // The negated HTTP status serves as the code: 404 becomes -404.
  refused: (status: number) => new TransferError(-status, '下载链接已失效，请重新下载'),
  unexpected: () => new TransferError(-1, '下载失败，请稍后重试'),
  wrongContent: () => new TransferError(-8003, '文件校验失败，请重新下载'),
};
