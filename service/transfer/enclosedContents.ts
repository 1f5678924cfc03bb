import { resultCodes, type DiskFileUploadMsgReq } from '@protocol';
import { Refusal } from '../refusal';
import type { Store } from '../store';
import type { BlobStore } from './blobStore';
import { contentOf, type Content } from './contentFiles';
import type { ContentsAhead } from './contentsAhead';

/** Small contents that come along with their announcement, or came ahead of it. */
export class EnclosedContents {
  /** Those that lie on the disk, and why others don't, by the request that tells of them. */
  private readonly brought = new WeakMap<DiskFileUploadMsgReq, Content | Error>();

  constructor(
    private readonly store: Store,
    private readonly blobs: BlobStore,
    private readonly ahead: ContentsAhead,
  ) {}

  has(request: DiskFileUploadMsgReq): boolean {
    return this.brought.has(request);
  }

  /** Where this fails, a commit that needs the content tells why. */
  async bring(request: DiskFileUploadMsgReq, uin: number): Promise<(() => void) | undefined> {
    if (!request.file_data) {
      const waiting = this.ahead.take(uin, request.file_sha, request.file_size);
      if (waiting) this.brought.set(request, waiting.content);
      return waiting?.letGo;
    }
    const bytes = Buffer.from(request.file_data, 'base64');
    const content = contentOf(bytes);
    try {
      if (!isAsAnnounced(content, request)) throw new Refusal(resultCodes.uploadMismatch);
      const letGo = await this.blobs.bring(bytes, content.sha);
      this.brought.set(request, content);
      return letGo;
    } catch (error) {
      this.brought.set(request, error as Error);
      return undefined;
    }
  }

  /** Within the commit that makes the file. */
  keep(request: DiskFileUploadMsgReq): void {
    const content = this.brought.get(request)!;
    if (content instanceof Error) throw content;
    this.store.uploads.addContent(content.sha, content.size, content.md5);
  }
}

function isAsAnnounced({ size, sha }: Content, request: DiskFileUploadMsgReq): boolean {
  return size === request.file_size && sha === request.file_sha?.toLowerCase();
}
