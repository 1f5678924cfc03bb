const networkCodes = new Set([
  'ECONNABORTED',
  'ECONNREFUSED',
  'ECONNRESET',
  'EAI_AGAIN',
  'EHOSTUNREACH',
  'ENETDOWN',
  'ENETUNREACH',
  'ENOTFOUND',
  'ETIMEDOUT',
]);

/** Whether a failure of the network brought the error up, not a fault of the client. */
export function isNetDomainError(error: unknown): boolean {
  const { code } = (error ?? {}) as NodeJS.ErrnoException;
  return String(error).includes('net::ERR_') || networkCodes.has(code ?? '');
}

export function errorWrap(value: unknown): Error {
  return value instanceof Error ? value : new Error(String(value));
}
