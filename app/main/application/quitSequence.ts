import { rm } from 'node:fs/promises';
import { machine } from 'node:os';
import { dirname, join } from 'node:path';
import type { Application } from '@shell/api';
import { delay, enviroment, logger, relaunchOptions, within } from '../common';
import type { ManagedWindow } from '../windows';
import { changeUpdateYMLToX64 } from './changeUpdateYMLToX64';

export interface QuitParts {
  application: Application;
  mainWindow(): ManagedWindow | undefined;
  /** What the file manager sends from now on is the next client's. */
  handOverUploads(): void;
  /** Resolves when the main window has saved what must outlive it. */
  renderFinished(): Promise<void>;
  files: {
    getFolderSpace(folder: string): Promise<number>;
    clearFolderSpace(folder: string, bytes: number): Promise<void>;
  };
  /** Closed side by side: preferences, windows, engines and login program, logs. */
  closes: (() => Promise<unknown>)[];
  /** Installs an update whose own quit was stopped. */
  installStoppedUpdate(): Promise<unknown>;
  removeTray(): void;
  /** Ends what keeps the process alive, by force. */
  forceQuit(): void;
  feedAddress: string;
  platform?: NodeJS.Platform;
}

const LONGEST_RENDER_QUIT = 10_000;
const LONGEST_CLOSES_ON_WINDOWS = 2000;
const LONGEST_CLOSES = 12_000;
const FORCE_AFTER = 1000;
const LOCAL_EDIT_LIMIT = 1_073_741_824;
const LOCAL_EDIT_TARGET = 536_870_912;

/** The client's end, step by step. It runs once, whoever asks for it and however often. */
export class QuitSequence {
  private active_ = true;
  private done_ = false;
  private readonly platform_: NodeJS.Platform;

  constructor(private readonly parts_: QuitParts) {
    this.platform_ = parts_.platform ?? process.platform;
  }

  /** True until the first quit begins. */
  get active(): boolean {
    return this.active_;
  }

  /** True when everything is saved and closed: the process may end. */
  get done(): boolean {
    return this.done_;
  }

  /** Answers false when another quit was first. */
  async run(relaunch: boolean, forUpdate: boolean): Promise<boolean> {
    if (!this.active_) return false;
    this.active_ = false;
    logger.info('[app] quit');
    this.parts_.handOverUploads();
    const hasSaved = await this.letMainWindowSave_();
    await this.trimFolders_(hasSaved);
    await this.switchFeed_();
    const { closes, installStoppedUpdate } = this.parts_;
    // A client that starts itself anew is still this version.
    const atEnd = relaunch || forUpdate ? closes : [...closes, installStoppedUpdate];
    const closed = Promise.all(atEnd.map((close) => this.closeSafely_(close)));
    logger.info('[app] start quit');
    this.parts_.removeTray();
    this.parts_.application.releaseSingleInstanceLock();
    const main = this.parts_.mainWindow();
    if (forUpdate) main?.close();
    else main?.hide();
    const longest = this.platform_ === 'win32' ? LONGEST_CLOSES_ON_WINDOWS : LONGEST_CLOSES;
    await within(closed, longest, () => logger.error('[app] something did not close in time'));
    this.end_(relaunch, forUpdate);
    return true;
  }

  /** Answers whether it has. */
  private async letMainWindowSave_(): Promise<boolean> {
    const { application } = this.parts_;
    const main = this.parts_.mainWindow();
    if (!main?.hasPage || !application.canShow) return false;
    main.send('zv:renderQuit');
    // The end of a session takes the browser along, and that asks for a quit, too.
    const browserGone = new Promise<void>((resolve) => {
      application.on('before-quit', () => void (application.canShow || resolve()));
    });
    let hasSaved = false;
    const saving = this.parts_.renderFinished().then(() => void (hasSaved = true));
    await within(Promise.race([saving, browserGone]), LONGEST_RENDER_QUIT, () => {
      logger.error('[app] the main window did not answer the quit');
    });
    return hasSaved;
  }

  /**
   * Copies that other programs edited, and the clipboard's, don't pile up. Only a main window that has
   * saved has told which edited copies the cloud has.
   */
  private async trimFolders_(hasSaved: boolean): Promise<void> {
    const { files } = this.parts_;
    try {
      if (this.platform_ === 'win32') {
        const clipboard = join(enviroment.localPath, 'clipboard');
        await rm(clipboard, { recursive: true, force: true }).catch(console.error);
      }
      if (!hasSaved) return;
      const size = await files.getFolderSpace(enviroment.localEditPath);
      if (size <= LOCAL_EDIT_LIMIT) return;
      await files.clearFolderSpace(enviroment.localEditPath, size - LOCAL_EDIT_TARGET);
    } catch (error) {
      console.error(error);
    }
  }

  private switchFeed_(): Promise<void> {
    const feedFile = join(dirname(process.execPath), 'resources', 'app-update.yml');
    const architecture = { platform: this.platform_, system: machine(), process: process.arch };
    return changeUpdateYMLToX64(feedFile, this.parts_.feedAddress, architecture);
  }

  private async closeSafely_(close: () => Promise<unknown>): Promise<void> {
    try {
      await close();
    } catch (error) {
      logger.error(`[app] a close failed: ${String(error)}`);
    }
  }

  private end_(relaunch: boolean, forUpdate: boolean): void {
    const { application, forceQuit } = this.parts_;
    this.done_ = true;
    if (relaunch) application.relaunch({ args: relaunchOptions() });
    if (forUpdate) {
      logger.info('[app] update end quit');
      return;
    }
    if (this.platform_ === 'win32') {
      application.quit();
      delay(forceQuit, FORCE_AFTER)();
    }
    application.exit(0);
    logger.info('[app] end quit');
  }
}
