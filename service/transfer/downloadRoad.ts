import type { IncomingMessage, ServerResponse } from 'node:http';
import { HttpError } from '../http/bodies';
import { cookiesNamed } from '../http/cookies';
import { COOKIE_NAME, type AccessKeys } from './accessKeys';
import type { BlobStore } from './blobStore';
import { sendContent } from './sendContent';

/** How long an address can be used after it was given out. */
export const LIFETIME_OF_KEYS = 60 * 60 * 1000;

/** `GET /download` and `GET /play`: contents by signed keys, opened by the user's cookie. */
export class DownloadRoad {
  constructor(
    private readonly keys: AccessKeys,
    private readonly blobs: BlobStore,
  ) {}

  async handle(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    const access = this.keys.read(url.searchParams.get('key') ?? '', 'content');
    if (!access) throw new HttpError(403, 'This address no longer holds');
    if (!access.isPicture) checkCookie(this.keys, request, access.caller);
    const { name, sha, isPicture: isShown } = access;
    await this.blobs.read(sha, (path) =>
      sendContent(request, response, { path, name, sha, isShown }),
    );
  }
}

/** Refuses a request without the cookie of the user for whom its address was made. */
export function checkCookie(
  keys: AccessKeys,
  request: IncomingMessage,
  { uin }: { uin: number },
): void {
  const isOpen = cookiesNamed(request, COOKIE_NAME).some((value) => keys.isCookieOf(uin, value));
  if (!isOpen) throw new HttpError(403, 'The download cookie is missing');
}
