/** Whether a failure of the network brought the error up, not a fault of the client. */
export function isNetDomainError(error: unknown): boolean {
  return String(error).includes('net::ERR_');
}

export function errorWrap(value: unknown): Error {
  return value instanceof Error ? value : new Error(String(value));
}
