import type { ServiceCore } from '../part';
import { Unreadable } from '../readers';

const MOST_TRIES = 3;

/** Reads the texts of documents when somebody searches in them; each content is read once. */
export class DocumentTexts {
  private readonly reading = new Map<number, Promise<void>>();
  private readonly tries = new Map<string, number>();

  constructor(private readonly core: ServiceCore) {}

  /** Resolves when all documents of the space are known. */
  async readAll(space: number): Promise<void> {
    const running =
      this.reading.get(space) ?? this.read(space).finally(() => this.reading.delete(space));
    this.reading.set(space, running);
    return running;
  }

  private async read(space: number): Promise<void> {
    const { store, blobs, readers } = this.core;
    const { owner } = store.spaces.byId(space)!;
    for (const { sha, name } of store.search.unreadDocuments(space)) {
      const text = await readers
        .read(owner, 'documentText', blobs.path(sha), name)
        .catch((error: unknown) => {
          if (!(error instanceof Unreadable)) throw error;
          return error.isExcessive && this.putOff(sha) ? undefined : '';
        });
      if (text === undefined) continue;
      this.tries.delete(sha);
      store.search.saveText(sha, text);
    }
  }

  /** On a busy machine a sound document runs out of time too: the next searches try again. */
  private putOff(sha: string): boolean {
    const tries = (this.tries.get(sha) ?? 0) + 1;
    this.tries.set(sha, tries);
    return tries < MOST_TRIES;
  }
}
