import type { Dialogs, MessageBoxAnswer, MessageBoxOptions, ShellWindow } from '@shell/api';
import { enviroment, logger } from '../common';
import type { AutoUpdater } from './autoUpdater';
import type { UpdateInfo } from './feed';
import { matches, type CheckContext, type UpdateRule } from './updateRules';
import { fetchText } from './webRequest';

/** The window that shows how far an update is. */
export interface UpdateWindow {
  setProgress(processed: number, total: number): void;
  setFail(fail: boolean): void;
  /** The running version is too old. */
  setForce(force: boolean): void;
  focus(): void;
  close(): Promise<void>;
  once(event: 'close', callback: () => void): void;
}

/** The part of the application object that an update needs. */
export interface UpdatedApplication {
  window(): { window: ShellWindow } | undefined;
  focusOrReOpen(): void;
  /** Answers false when another quit was first. */
  quit(relaunch: boolean, forUpdate: boolean): Promise<boolean>;
}

export interface UpgradeServiceParts {
  autoUpdater: AutoUpdater;
  dialogs: Pick<Dialogs, 'showMessageBox'>;
  openUpdateWindow(): UpdateWindow;
  /** Where the rules lie; it differs by the environment. */
  configAddress(): string;
  /** The signed-in user's number. */
  uid(): CheckContext['uid'];
}

export interface CheckOptions {
  auto: boolean;
  noUpdate?: () => unknown;
}

const FIRST_CHECK = 10_000;
const NEXT_CHECK = 21_600_000;
const FAILURE_SHOWN_AFTER = 1000;

/** Decides whether this client should update, asks the user, and sees the update through. */
export class UpgradeService {
  private readonly autoUpdater: AutoUpdater;
  private uiUpdateProgress: UpdateWindow | undefined;
  private upgradeConfigs: UpdateRule[] = [];
  private autoChecker: NodeJS.Timeout | undefined;
  /** A question or notice has been shown in this run. */
  private autoUpdateShown = false;
  private isProgressDismissed_ = false;
  /** The accepted update leaves no choice. */
  private isForced_ = false;
  /** The user's own check, until they have answered its last box. */
  private manualCheck_: Promise<void> | undefined;
  /** A question that stands open is not asked again. */
  private question_: Promise<MessageBoxAnswer> | undefined;
  private application_: UpdatedApplication | undefined;
  /** Of the user's own check: settles as soon as it is to be seen. */
  private outcome_ = Promise.resolve();
  private outcomeShows_ = () => {};

  constructor(private readonly parts_: UpgradeServiceParts) {
    this.autoUpdater = parts_.autoUpdater;
    this.followUpdater_();
    setTimeout(() => void this.tellOfFailure_().then(() => this.autoCheck()), FIRST_CHECK);
  }

  /** Names what has to quit for an update; the sign-in changes it. */
  connect(application: UpdatedApplication): void {
    this.application_ = application;
  }

  autoCheck(delay = 0): void {
    clearTimeout(this.autoChecker);
    this.autoChecker = setTimeout(() => {
      this.autoChecker = undefined;
      void this.checkUpdate({ auto: true }).then((isAccepted) => {
        if (!isAccepted) this.autoCheck(NEXT_CHECK);
      });
    }, delay);
  }

  /** The user asks for a newer version and is told the outcome; asking again meanwhile changes nothing. */
  manualCheck(): Promise<void> {
    this.manualCheck_ ??= this.checkForUser_().finally(() => (this.manualCheck_ = undefined));
    return this.manualCheck_;
  }

  /** The same for who shows that it goes on: waits for no answer of the user. */
  manualCheckToOutcome(): Promise<void> {
    void this.manualCheck();
    return this.outcome_;
  }

  /** Answers true when the user accepted and the download started. */
  async checkUpdate({ auto, noUpdate }: CheckOptions): Promise<boolean | undefined> {
    let rule: UpdateRule | undefined;
    try {
      rule = await this.findUpdate_(auto);
    } catch (error) {
      logger.error(`[auto updater] ${String(error)}`);
      if (!auto) await this.tell_('检查更新失败，请检查网络后重试');
      return false;
    }
    if (!rule) {
      await noUpdate?.();
      return false;
    }
    if (!this.autoUpdater.canInstall) {
      logger.info(`[auto updater] a working copy stays as it is; ${rule.version} is there`);
      if (!auto)
        await this.tell_(`新版本 ${rule.version} 已发布，但当前客户端从源代码运行，无法自动更新`);
      return false;
    }
    const isAccepted = await this.requestForUpdate({ auto }, rule);
    this.isForced_ = rule.force === true;
    if (isAccepted) void this.downloadUpdate();
    return isAccepted;
  }

  async fetchConfig(): Promise<{ update_info_list?: UpdateRule[] }> {
    return JSON.parse(await fetchText(this.parts_.configAddress()));
  }

  matchConfigs(context: CheckContext): UpdateRule | undefined {
    return this.upgradeConfigs.find((rule) => matches(rule, context));
  }

  checkYml(url: string): Promise<{ updateInfo: UpdateInfo }> {
    this.autoUpdater.setFeedURL(new URL(url, this.parts_.configAddress()).href);
    return this.autoUpdater.checkForUpdates();
  }

  matchYmlAndConfig(rule: UpdateRule, feed: Pick<UpdateInfo, 'version'>): boolean {
    return feed.version === rule.version;
  }

  /** Automatic checks put an update that isn't forced to the user once a run. */
  async requestForUpdate(
    { auto }: Pick<CheckOptions, 'auto'>,
    { force, message: detail, version }: UpdateRule,
  ): Promise<boolean | undefined> {
    const change = `从 ${enviroment.version_} 更新到 ${version}`;
    if (force) {
      this.autoUpdateShown = true;
      await this.showDialog({ message: `当前版本过低，将${change}`, detail, buttons: ['确认'] });
      return true;
    }
    if (auto && this.autoUpdateShown) return undefined;
    this.autoUpdateShown = true;
    const buttons = ['取消', '确认'];
    const message = `发现新版本，是否${change}？`;
    const question = { message, detail, buttons, defaultId: 1, cancelId: 0 };
    this.question_ ??= this.showDialog(question).finally(() => (this.question_ = undefined));
    return (await this.question_).response !== 0;
  }

  async downloadUpdate(): Promise<void> {
    this.isProgressDismissed_ = false;
    this.uiUpdateProgress?.setFail(false);
    this.uiUpdateProgress?.focus();
    try {
      await this.autoUpdater.downloadUpdate();
    } catch (error) {
      logger.trace(`download and install err ${(error as Error).message}`);
      this.createUiUpdateProgressIfNotExist();
      // The main window may lie over it, and no taskbar leads back to it.
      this.uiUpdateProgress?.focus();
      setTimeout(() => this.uiUpdateProgress?.setFail(true), FAILURE_SHOWN_AFTER);
    }
  }

  showDialog(options: MessageBoxOptions): Promise<MessageBoxAnswer> {
    this.outcomeShows_();
    this.application_?.focusOrReOpen();
    const parent = this.application_?.window()?.window;
    return this.parts_.dialogs.showMessageBox({ title: '提示', ...options }, parent);
  }

  createUiUpdateProgressIfNotExist(): void {
    if (this.uiUpdateProgress) return;
    const window = this.parts_.openUpdateWindow();
    this.uiUpdateProgress = window;
    if (this.isForced_) window.setForce(true);
    window.focus();
    window.once('close', () => {
      this.uiUpdateProgress = undefined;
      this.isProgressDismissed_ = true;
    });
  }

  async quit(relaunch: boolean, forUpdate: boolean): Promise<boolean> {
    return (await this.application_?.quit(relaunch, forUpdate)) ?? true;
  }

  /** At the client's end: an update that unsaved work has stopped is there at the next start. */
  installStopped(): Promise<void> {
    return this.autoUpdater.install();
  }

  private async checkForUser_(): Promise<void> {
    clearTimeout(this.autoChecker);
    this.autoChecker = undefined;
    this.outcome_ = new Promise((resolve) => (this.outcomeShows_ = resolve));
    const noUpdate = () => this.tell_('当前为最新版本');
    const isAccepted = await this.checkUpdate({ auto: false, noUpdate });
    this.outcomeShows_();
    if (!isAccepted) this.autoCheck(NEXT_CHECK);
  }

  private async tellOfFailure_(): Promise<void> {
    const failed = this.autoUpdater.takeFailure();
    if (!failed) return;
    await this.tell_(
      `版本 ${failed} 更新失败，当前仍为 ${enviroment.version_}，有更新的版本时会再提醒您`,
    );
  }

  /** The first matching rule, when its feed offers exactly its version. */
  private async findUpdate_(auto: boolean): Promise<UpdateRule | undefined> {
    this.upgradeConfigs = (await this.fetchConfig()).update_info_list ?? [];
    const context = { uid: this.parts_.uid(), version: enviroment.version_, auto };
    const rule = this.matchConfigs(context);
    if (!rule) return undefined;
    const { updateInfo } = await this.checkYml(rule.url ?? '');
    if (!this.matchYmlAndConfig(rule, updateInfo)) return undefined;
    return auto && this.autoUpdater.hasFailed(updateInfo.version) ? undefined : rule;
  }

  private followUpdater_(): void {
    this.autoUpdater.on('error', (error) => logger.error(`[auto updater] ${String(error)}`));
    this.autoUpdater.on('download-progress', ({ percent }: { percent: number }) => {
      if (!this.isProgressDismissed_) this.createUiUpdateProgressIfNotExist();
      this.uiUpdateProgress?.setProgress(Math.floor(percent), 100);
    });
    this.autoUpdater.on('update-downloaded', () => void this.install_());
  }

  /** The update takes the client's place once everything is saved and closed. */
  private async install_(): Promise<void> {
    void this.uiUpdateProgress?.close();
    logger.info('[update-downloaded] start quit and install');
    if (!(await this.quit(false, true))) return;
    logger.info('[update-downloaded] end quit and install');
    await this.autoUpdater.quitAndInstall();
  }

  private async tell_(detail: string): Promise<void> {
    await this.showDialog({ message: '提示', detail, buttons: ['确认'] });
  }
}
