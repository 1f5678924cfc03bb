import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { forgiveLeaving, HttpError } from '../http/bodies';
import type { ServiceCore } from '../part';
import type { Caller } from '../rights';
import { checkCookie, LIFETIME_OF_KEYS } from './downloadRoad';
import type { BlobStore } from './blobStore';
import { zipOf } from './zipOf';

/** Chosen items that come as one archive. */
export interface Package {
  caller: Caller;
  name: string;
  /** Keys of the items. What the caller can no longer read when it is fetched stays out. */
  folders: string[];
  files: string[];
}

/** `GET /package`: an archive that is made while it is sent, so it needs no space of its own. */
export class PackageRoad {
  private readonly packages = new Map<string, { content: Package; expires: number }>();

  constructor(
    private readonly core: ServiceCore,
    private readonly blobs: BlobStore,
  ) {}

  /** Answers the key of the archive's address. */
  offer(content: Package): string {
    const key = randomBytes(24).toString('base64url');
    this.packages.set(key, { content, expires: this.core.now() + LIFETIME_OF_KEYS });
    return key;
  }

  async handle(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    const found = this.packages.get(url.searchParams.get('key') ?? '');
    if (!found || found.expires <= this.core.now()) {
      throw new HttpError(403, 'This address no longer holds');
    }
    const { caller, name } = found.content;
    checkCookie(this.core.keys, request, caller);
    const archive = zipOf(caller.uin, { ...this.core, caller }, this.blobs, found.content);
    await sendArchive(response, name, archive);
  }

  tidy(): void {
    for (const [key, { expires }] of this.packages) {
      if (expires <= this.core.now()) this.packages.delete(key);
    }
  }
}

export async function sendArchive(
  response: ServerResponse,
  name: string,
  archive: Readable,
): Promise<void> {
  response.writeHead(200, {
    'content-type': 'application/zip',
    'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}`,
    'cache-control': 'no-store',
  });
  await pipeline(archive, response).catch(forgiveLeaving);
}
