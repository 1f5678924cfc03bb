import type { ServiceCore } from '../part';
import { Unreadable } from '../readers';

/** Milliseconds for a document's first reading. What takes longer comes after all others. */
const FIRST_TRY = 3000;
const MOST_TRIES = 3;

interface Queue {
  asker: number;
  contents: Set<string>;
  reading?: Promise<void>;
}

/** Reads the texts of documents when somebody searches in them; each content is read once. */
export class DocumentTexts {
  /** By space and whoever has brought the documents: nobody's keep those of others waiting. */
  private readonly queues = new Map<string, Queue>();
  /** How often contents have run out of their whole time; 0 after the first reading. */
  private readonly tries = new Map<string, number>();

  constructor(private readonly core: ServiceCore) {}

  /** Resolves when all documents of the space are known. */
  async readAll(space: number): Promise<void> {
    const readings = new Set<Promise<void>>();
    for (const { sha, uploader } of this.core.store.search.unreadDocuments(space)) {
      const name = `${space} ${uploader}`;
      const queue = this.queues.get(name) ?? { asker: uploader, contents: new Set() };
      this.queues.set(name, queue);
      queue.contents.add(sha);
      queue.reading ??= this.read(queue).finally(() => this.queues.delete(name));
      readings.add(queue.reading);
    }
    await Promise.all(readings);
  }

  private async read({ asker, contents }: Queue): Promise<void> {
    for (let sha = this.next(contents); sha; sha = this.next(contents)) {
      const isLate = this.tries.has(sha);
      const isRead = await this.isSoonRead(asker, sha, isLate ? undefined : FIRST_TRY);
      if (isRead) this.tries.delete(sha);
      else if (isLate) this.putOff(sha);
      else this.tries.set(sha, 0);
      if (isRead || isLate) contents.delete(sha);
    }
  }

  private next(contents: Set<string>): string | undefined {
    for (const sha of contents) if (!this.tries.has(sha)) return sha;
    return contents.values().next().value;
  }

  private async isSoonRead(asker: number, sha: string, milliseconds?: number): Promise<boolean> {
    const { store, blobs, readers } = this.core;
    try {
      const wish = { asker, milliseconds };
      const text = await blobs.read(sha, (path) => readers.read(wish, 'documentText', path));
      store.search.saveText(sha, text);
    } catch (error) {
      if (!(error instanceof Unreadable)) throw error;
      if (error.isExcessive) return false;
      store.search.saveText(sha, '');
    }
    return true;
  }

  /** On a busy machine a sound document runs out of time too: the next searches try again. */
  private putOff(sha: string): void {
    const tries = this.tries.get(sha)! + 1;
    this.tries.set(sha, tries);
    if (tries === MOST_TRIES) this.core.store.search.saveText(sha, '');
  }
}
