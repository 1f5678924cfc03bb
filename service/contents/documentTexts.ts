import type { Store } from '../store';
import type { BlobStore } from '../transfer/blobStore';
import { extractText } from './extractText';

/** Reads the texts of documents when somebody searches in them; each content is read once. */
export class DocumentTexts {
  private readonly reading = new Map<number, Promise<void>>();

  constructor(
    private readonly store: Store,
    private readonly blobs: BlobStore,
  ) {}

  /** Resolves when all documents of the space are known. */
  async readAll(space: number): Promise<void> {
    const running =
      this.reading.get(space) ?? this.read(space).finally(() => this.reading.delete(space));
    this.reading.set(space, running);
    return running;
  }

  private async read(space: number): Promise<void> {
    for (const { sha, name } of this.store.search.unreadDocuments(space)) {
      const text = await extractText(this.blobs.path(sha), name);
      this.store.search.saveText(sha, text);
    }
  }
}
