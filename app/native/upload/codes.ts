import { TransferError } from '../transfer';

/** The upload's own failures; other codes come from the service. Texts reach the user. */
export const uploadFailures = {
  fileChanged: () => new TransferError(-8006, '本地文件已变更'),
  cannotRead: () => new TransferError(-1, '打开文件失败，请检查本地文件'),
  refused: (status: number) => new TransferError(-status, '上传被服务拒绝，请重新上传'),
  unexpected: () => new TransferError(-8000, '上传失败，请稍后重试'),
};
