import { createHash } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { createWriteStream } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Application } from '@shell/api';
import { logger } from '../common';
import { feedFileName, isSigned, parseFeed, thisSystem, type UpdateInfo } from './feed';
import type { Installation } from '@base/client/installation';
import { isBelow } from '@base/client/versions';
import { unpack } from './unpack';
import { fetchText, openBody } from './webRequest';

export interface AutoUpdaterParts {
  application: Pick<Application, 'relaunch' | 'exit'>;
  /** None: the client runs from a working copy. */
  installation: Installation | undefined;
  /** What runs now. */
  product: string;
  version: string;
  /** Ed25519 key in base64; without one nothing is ever installed. */
  publicKey: string;
}

interface Manifest {
  productName?: string;
  version?: string;
  system?: string;
}

/**
 * Fetches the newer version that a feed offers and puts it in the place of this one. Nothing of an
 * archive is used before its digest and signature are right.
 *
 * Events: "download-progress" with `percent`, "update-downloaded", "error".
 */
export class AutoUpdater extends EventEmitter {
  private feed_ = '';
  private offered_: UpdateInfo | undefined;
  private download_: Promise<void> | undefined;
  private ready_: { version: string; staging: string } | undefined;

  constructor(private readonly parts_: AutoUpdaterParts) {
    super();
  }

  /** A working copy is updated by those who work on it. */
  get canInstall(): boolean {
    return this.parts_.installation !== undefined;
  }

  /** The version was installed before and did not start. */
  hasFailed(version: string): boolean {
    return this.parts_.installation?.hasFailed(version) ?? false;
  }

  /** A newer version that was installed and failed, unless the user has been told of it. */
  takeFailure(): string | undefined {
    return this.parts_.installation?.takeFailure(this.parts_.version);
  }

  setFeedURL(address: string): void {
    this.feed_ = address.endsWith('/') ? address : `${address}/`;
  }

  async checkForUpdates(): Promise<{ updateInfo: UpdateInfo }> {
    const address = new URL(feedFileName(), this.feed_).href;
    logger.info(`[auto updater] checking ${address}`);
    this.offered_ = await parseFeed(await fetchText(address));
    return { updateInfo: this.offered_ };
  }

  /**
   * Rejects when the version can't be had whole and unchanged. That says nothing of the version: anybody may
   * offer something else under its number. One download runs at a time.
   */
  downloadUpdate(): Promise<void> {
    this.download_ ??= this.start_().finally(() => (this.download_ = undefined));
    return this.download_;
  }

  /** Ends the client; the starter then opens the downloaded version. */
  async quitAndInstall(): Promise<void> {
    const { application, installation } = this.parts_;
    await this.install(true);
    application.relaunch(installation && { program: installation.starter, args: [] });
    application.exit();
  }

  /** Makes the downloaded version, if there is one, that of the next start. Never rejects. */
  async install(takesOver = false): Promise<void> {
    const { installation } = this.parts_;
    const ready = this.ready_;
    this.ready_ = undefined;
    if (!installation || !ready) return;
    try {
      await installation.switchTo(ready.version, ready.staging, takesOver);
      logger.info(`[auto updater] version ${ready.version} is installed`);
    } catch (error) {
      this.emit('error', error);
      installation.markFailed(ready.version);
    }
  }

  private async start_(): Promise<void> {
    this.ready_ = undefined;
    const { installation, version, publicKey } = this.parts_;
    const offered = this.offered_;
    if (!installation || !offered) throw new Error('There is nothing to install');
    if (!isBelow(version, offered.version)) throw new Error('The offered version is no newer one');
    if (!publicKey) throw new Error('The setting "updateKey" is missing');
    await this.prepare_(offered, installation);
  }

  private async prepare_(offered: UpdateInfo, installation: Installation): Promise<void> {
    if (!isSigned(offered, this.parts_.publicKey))
      throw new Error("The update's signature is wrong");
    const staging = await installation.makeStaging();
    const archive = `${staging}.zip`;
    try {
      await this.fetchArchive_(offered, archive);
      await unpack(archive, staging);
      await this.checkManifest_(offered, staging);
    } catch (error) {
      await rm(staging, { recursive: true, force: true });
      throw error;
    } finally {
      await rm(archive, { force: true });
    }
    this.ready_ = { version: offered.version, staging };
    this.emit('update-downloaded');
  }

  private async fetchArchive_({ path, size, sha512 }: UpdateInfo, archive: string): Promise<void> {
    const digest = createHash('sha512');
    let received = 0;
    let lastPercent = -1;
    const count = new Transform({
      transform: (chunk: Buffer, _encoding, done) => {
        received += chunk.length;
        if (received > size) return done(new Error('The archive is larger than stated'));
        digest.update(chunk);
        const percent = (received / size) * 100;
        if (Math.floor(percent) > lastPercent) {
          lastPercent = Math.floor(percent);
          this.emit('download-progress', { percent, transferred: received, total: size });
        }
        done(null, chunk);
      },
    });
    const body = await openBody(new URL(path, this.feed_).href);
    await pipeline(body, count, createWriteStream(archive));
    if (digest.digest('base64') !== sha512) throw new Error('The archive is not the stated one');
  }

  /** The key may have signed other products, systems and versions, too. */
  private async checkManifest_({ version }: UpdateInfo, folder: string): Promise<void> {
    const manifest = JSON.parse(await readFile(join(folder, 'package.json'), 'utf8')) as Manifest;
    const isRight =
      manifest.productName === this.parts_.product &&
      manifest.version === version &&
      manifest.system === thisSystem;
    if (!isRight) {
      const { productName, version: packed, system } = manifest;
      throw new Error(`The archive holds ${productName} ${packed} for ${system}`);
    }
  }
}
