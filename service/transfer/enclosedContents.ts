import { resultCodes, type DiskFileUploadMsgReq } from '@protocol';
import { Refusal } from '../refusal';
import type { Store } from '../store';
import type { BlobStore } from './blobStore';
import { contentOf, type Content } from './contentFiles';
import type { ContentsAhead } from './contentsAhead';

/** Small contents that come along with their announcement, or came ahead of it. */
export class EnclosedContents {
  /** Those that lie on the disk already, by the request that tells of them. */
  private readonly brought = new WeakMap<DiskFileUploadMsgReq, Content>();

  constructor(
    private readonly store: Store,
    private readonly blobs: BlobStore,
    private readonly ahead: ContentsAhead,
  ) {}

  has(request: DiskFileUploadMsgReq): boolean {
    return Boolean(request.file_data) || this.brought.has(request);
  }

  /** Where this fails, the commit tries it again and tells why. */
  async bring(request: DiskFileUploadMsgReq, uin: number): Promise<(() => void) | undefined> {
    if (!request.file_data) {
      const waiting = this.ahead.take(uin, request.file_sha, request.file_size);
      if (waiting) this.brought.set(request, waiting.content);
      return waiting?.letGo;
    }
    const bytes = Buffer.from(request.file_data, 'base64');
    const content = contentOf(bytes);
    if (!isAsAnnounced(content, request)) return undefined;
    const isKnown = () => this.store.uploads.isKnownContent(content.sha);
    const release = await this.blobs.bring(bytes, content.sha, isKnown).catch(() => undefined);
    if (release) this.brought.set(request, content);
    return release;
  }

  /** Within the commit that makes the file. */
  keep(request: DiskFileUploadMsgReq): void {
    const brought = this.brought.get(request);
    const bytes = Buffer.from(brought ? '' : request.file_data!, 'base64');
    const content = brought ?? contentOf(bytes);
    if (!isAsAnnounced(content, request)) throw new Refusal(resultCodes.uploadMismatch);
    if (!brought) this.blobs.add(bytes, content.sha);
    this.store.uploads.addContent(content.sha, content.size, content.md5);
  }
}

function isAsAnnounced({ size, sha }: Content, request: DiskFileUploadMsgReq): boolean {
  return size === request.file_size && sha === request.file_sha?.toLowerCase();
}
