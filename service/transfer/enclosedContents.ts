import { createHash } from 'node:crypto';
import { resultCodes, type DiskFileUploadMsgReq } from '@protocol';
import { Refusal } from '../refusal';
import type { Store } from '../store';
import type { BlobStore } from './blobStore';

interface Content {
  bytes: Buffer;
  sha: string;
  md5: string;
}

/** Small contents that come along with their announcement. */
export class EnclosedContents {
  /** Those that lie on the disk already, by the request that brought them. */
  private readonly brought = new WeakMap<DiskFileUploadMsgReq, Content>();

  constructor(
    private readonly store: Store,
    private readonly blobs: BlobStore,
  ) {}

  /** Where this fails, the commit tries it again and tells why. */
  async bring(request: DiskFileUploadMsgReq): Promise<(() => void) | undefined> {
    const content = request.file_data ? read(request.file_data) : undefined;
    if (!content || !isAsAnnounced(content, request)) return undefined;
    const { sha, bytes } = content;
    const isKnown = () => this.store.uploads.isKnownContent(sha);
    const release = await this.blobs.bring(bytes, sha, isKnown).catch(() => undefined);
    if (release) this.brought.set(request, content);
    return release;
  }

  /** Within the commit that makes the file. */
  keep(request: DiskFileUploadMsgReq): void {
    const brought = this.brought.get(request);
    const content = brought ?? read(request.file_data ?? '');
    if (!isAsAnnounced(content, request)) throw new Refusal(resultCodes.uploadMismatch);
    if (!brought) this.blobs.add(content.bytes, content.sha);
    this.store.uploads.addContent(content.sha, content.bytes.length, content.md5);
  }
}

function read(data: string): Content {
  const bytes = Buffer.from(data, 'base64');
  const digest = (name: string) => createHash(name).update(bytes).digest('hex');
  return { bytes, sha: digest('sha1'), md5: digest('md5') };
}

function isAsAnnounced({ bytes, sha }: Content, request: DiskFileUploadMsgReq): boolean {
  return bytes.length === request.file_size && sha === request.file_sha?.toLowerCase();
}
