/** A failure that no further try can mend; code and text reach the user. */
export class TransferError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }
}

/** Codes that both engines use. The service's own codes pass through unchanged. */
export const connectionLost = () => new TransferError(-8001, '网络连接已中断，请检查网络后重试');
