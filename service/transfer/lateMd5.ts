import { FileDigests } from '@base/digest';
import type { ServiceCore } from '../part';

/**
 * Adds the MD5 of large contents after they have arrived. It proves nothing, for a content is checked
 * by its SHA-1, and it takes three times as long as that: no sender waits for it.
 */
export class LateMd5 {
  private readonly digests = new FileDigests(1);
  private readonly underWay = new Set<string>();

  constructor(private readonly core: ServiceCore) {}

  add(sha: string): void {
    const { store, blobs, log } = this.core;
    if (this.underWay.has(sha) || store.uploads.contentDigest(sha) !== '') return;
    this.underWay.add(sha);
    blobs
      .read(sha, (path) => this.digests.digestWhole(path, 'md5'))
      .then((md5) => store.uploads.setContentDigest(sha, md5))
      .catch((error: Error) => log(`A content can't be digested: ${error.message}`))
      .finally(() => this.underWay.delete(sha));
  }

  /** Those that an earlier run did not get to. */
  addMissing(): void {
    for (const sha of this.core.store.uploads.contentsWithoutDigest()) this.add(sha);
  }

  close(): Promise<void> {
    return this.digests.close();
  }
}
