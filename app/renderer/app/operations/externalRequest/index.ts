/*
 * Hands a request from outside to the handler registered for its type and logs an unknown type.
 * The handler's promise is not awaited, so callers learn nothing of its outcome.
 */
import { asWish } from '@shared/requests/asked';
import { externalDownloadFile } from './externalDownloadFile';
import { externalPlayVideo } from './externalPlayVideo';

/**
 * The payload is typed never because the handlers expect different shapes; nothing checks the
 * payload at run time.
 */
const handlers = new Map<string, (payload: never) => Promise<void>>([
  ['EXTERNAL_REQUEST_DOWNLOAD', externalDownloadFile],
  ['EXTERNAL_REQUEST_PLAYVIDEO', externalPlayVideo],
]);

/** Does what a link opened outside the client asks for. */
export function handleExternalProtocolRequest(request: { type: string; payload: unknown }): void {
  const handler = handlers.get(request.type);
  if (handler) void asWish(() => handler(request.payload as never));
  else console.error(`can not find a proper external request processor for ${request.type}`);
}
