import { unsavedTexts, type JsApiCall, type ModalOptions } from '@bridge';
import type { EventMonitor } from '@native/api/monitor';
import type { Menu, MessageBoxOptions, Shell, ShellWindow, Tray } from '@shell/api';
import type { ShellUpload } from '../companions';
import { Disposable, enviroment, logger, relaunchOptions, toDisposable, within } from '../common';
import { isWebAddress, type ExternalService } from '../links';
import type { UpgradeService } from '../updater';
import {
  installContextMenu,
  Skeleton,
  type ManagedWindow,
  type RenderStore,
  type WindowsService,
} from '../windows';
import type { PlaceholderMonitor } from '../windows/skeleton';
import { parseJsApi } from './jsApi';
import { applicationMenu, trayMenu, type MenuActions } from './menus';
import { ModalWindow } from './modalWindow';
import { checkOutdatedVersion, type SkipPreference } from './checkOutdatedVersion';
import { UnsavedWork } from './unsavedWork';
import { QuitSequence, type QuitParts } from './quitSequence';

/** The part of the native bridge that the application object uses. */
export interface AccountRoad {
  logout(): Promise<unknown>;
  refresh(): Promise<unknown>;
  /** The SDK's cache is gone once its engines have ended. */
  emptyCacheAtEnd(): void;
  onLogOutCallback(callback: (relaunch: boolean, update: boolean) => Promise<unknown>): void;
}

export interface ZyvoAppParts extends Omit<QuitParts, 'mainWindow' | 'removeTray'> {
  shell: Shell;
  windows: WindowsService;
  account: AccountRoad;
  external: ExternalService;
  upgrade: Pick<UpgradeService, 'manualCheckToOutcome'>;
  renderStore: RenderStore;
  monitor: (PlaceholderMonitor & Pick<EventMonitor, 'activateApp' | 'lendDragFiles'>) | undefined;
  shellUpload: Pick<ShellUpload, 'awaitPage'> & {
    on(event: 'upload', listener: (paths: string[]) => void): unknown;
  };
  skipOutdatedCheck: SkipPreference;
  isServiceOrigin(origin: string): boolean;
  trayIcon: string;
}

const LONGEST_LOGOUT = 2000;
const NOTICE_IS_READ_WITHIN = 20_000;
const mainWindowSize = { width: 1200, height: 798, minWidth: 1200, minHeight: 798 };

/** One object from the end of the sign-in until the process ends. */
export class ZyvoApp extends Disposable {
  private readonly page_ = enviroment.mainPage;
  private readonly applicationMenu_: Menu;
  private readonly tray_: Tray;
  private readonly quitSequence_: QuitSequence;
  private readonly unsavedWork_ = new UnsavedWork({
    window: () => (this.parts_.shell.application.canShow ? this.window() : undefined),
    askToGiveUp: async (saved) => {
      const { application } = this.parts_.shell;
      if (!application.canShow) return true;
      this.focusOrReOpen();
      // A no that nobody gave would keep the client while the system ends.
      await this.question_;
      if (!this.unsavedWork_.isThere) return true;
      // The browser may go before the user has answered.
      const question = this.unsavedWork_.isKept ? unsavedTexts.kept : unsavedTexts.lost;
      const mayGo = await this.confirm_(question, '仍然退出', 0, saved);
      // That is a later word than another start before it.
      if (mayGo) this.isStartedAgain_ = false;
      return mayGo || !application.canShow;
    },
  });
  private stopTrayClicks_: () => void = () => {};
  private question_: Promise<unknown> | undefined;
  private modal_: ModalWindow | undefined;
  /** Since the latest quit was asked for, which may still wait for unsaved work. */
  private isStartedAgain_ = false;
  private isNoticeThereUntil_ = 0;

  constructor(private readonly parts_: ZyvoAppParts) {
    super();
    this.quitSequence_ = new QuitSequence({
      ...parts_,
      mainWindow: () => parts_.windows.get(this.page_),
      removeTray: () => this.tray_.destroy(),
    });
    this.applicationMenu_ = this.buildMenu_();
    this.tray_ = this.buildTray_();
    this.bindEvent_();
    parts_.shellUpload.on('upload', () => this.focusOrReOpen());
    // What the one before has not saved waits on this computer for them, and the next one is not asked.
    parts_.account.onLogOutCallback((relaunch, update) => this.quitSequence_.run(relaunch, update));
    this.open();
  }

  window(): ManagedWindow | undefined {
    return this.parts_.windows.get(this.page_);
  }

  open(): void {
    logger.info('[app] open');
    const { shell, external, windows, monitor } = this.parts_;
    const { window } = windows.open(this.page_, {
      ...mainWindowSize,
      frame: false,
      backgroundColor: '#f4f4f4',
      keys: process.platform === 'darwin' ? this.macKeys_() : undefined,
      debug: enviroment.devMode,
    });
    monitor?.lendDragFiles?.((path) => window.lend(path));
    new Skeleton(monitor).show(window, { ...mainWindowSize, native: true });
    if (process.platform !== 'darwin') this.putAwayInsteadOfClosing_(window);
    window.setWindowOpenHandler((address, frameName) => {
      if (isWebAddress(address)) void external.open(address, frameName);
    });
    window.on('page-gone', () => {
      this.parts_.shellUpload.awaitPage();
      this.unsavedWork_.pageGone();
      // It would answer to nobody. The next page opens its own.
      this.closeModal();
    });
    window.on('move', () => this.resizeModal());
    window.on('resize', () => {
      this.resizeModal();
      this.tellWhetherMaximized_();
    });
    installContextMenu(window, shell.menus);
  }

  /** Whether the system shows the client while its windows are hidden. */
  hasWayBack(): boolean {
    return process.platform === 'darwin' || this.tray_.isShown;
  }

  notify(text: string): void {
    const now = performance.now();
    if (this.window()?.window.isFocused() || now < this.isNoticeThereUntil_) return;
    this.isNoticeThereUntil_ = now + NOTICE_IS_READ_WITHIN;
    void this.parts_.shell.system.notify('Zyvo', 'Zyvo', text, NOTICE_IS_READ_WITHIN);
  }

  checkForUpdate(): Promise<void> {
    // Its question may be waiting already.
    this.parts_.shell.dialogs.bringForward();
    return this.parts_.upgrade.manualCheckToOutcome();
  }

  focusOrReOpen(): void {
    this.parts_.monitor?.activateApp?.();
    if (this.parts_.windows.exists(this.page_)) this.parts_.windows.showAndFocus(this.page_);
    else this.open();
    this.parts_.shell.dialogs.bringForward();
  }

  /** For another start of the client. One that comes too late for this client opens the next. */
  startedAgain(): void {
    this.isStartedAgain_ = true;
    if (this.isQuitting) this.parts_.shell.application.relaunch({ args: relaunchOptions() });
    else this.focusOrReOpen();
  }

  /** Opens a page of the web over the main window; one at a time, further ones are ignored. */
  showModal(
    address: string,
    options: ModalOptions = {},
    onJsApi: (call: JsApiCall) => void = () => {},
    onEvent: (name: string) => void = () => {},
  ): void {
    if (typeof onJsApi !== 'function' || typeof onEvent !== 'function') {
      throw new TypeError('Expected functions to call back');
    }
    const { shell, external, isServiceOrigin, renderStore } = this.parts_;
    const main = this.window();
    if (!main || this.modal_ || !isWebAddress(address) || !renderStore.isUserIn) return;
    const modal = new ModalWindow(
      { shell, external, isServiceOrigin },
      main.window,
      address,
      options,
      {
        onEvent,
        onJsApi: (call) => {
          this.handleJsApi(call);
          onJsApi(call);
        },
      },
    );
    this.modal_ = modal;
    modal.window.once('closed', () => {
      if (this.modal_ === modal) this.modal_ = undefined;
      onEvent('closed');
      if (!modal.__ZV_NOQUIT__) void this.quit();
    });
    void modal.load();
  }

  closeModal(): void {
    const modal = this.modal_;
    if (!modal) return;
    modal.__ZV_NOQUIT__ = true;
    this.modal_ = undefined;
    modal.window.destroy();
  }

  showModalIfExist(): boolean {
    this.modal_?.window.show();
    return this.modal_ !== undefined;
  }

  resizeModal(): void {
    this.modal_?.center();
  }

  showDevtools(): void {
    const main = this.window()?.window;
    if (main?.isFocused()) main.openDevTools();
  }

  updateStore(slice: unknown): void {
    if (typeof slice !== 'object' || slice === null) return;
    logger.info('[app] update store: ');
    this.parts_.renderStore.update(slice);
    if (!this.parts_.renderStore.isUserIn) this.closeModal();
  }

  async refresh(): Promise<void> {
    try {
      await this.parts_.account.refresh();
      logger.info('[refresh] the login program sent fresh tickets');
    } catch (error) {
      logger.error(`[refresh] ${String(error)}`);
    }
  }

  async quitWithConfirm(): Promise<void> {
    this.parts_.monitor?.activateApp?.();
    if (await this.confirm_('确认退出Zyvo')) await this.quit();
  }

  async logoutWithConfirm(): Promise<void> {
    if (await this.confirm_('确认切换账号')) await this.logout();
  }

  parseJsApi(address: string): JsApiCall {
    return parseJsApi(address);
  }

  handleJsApi(call: JsApiCall): void {
    logger.info(`[app] modal handle js api ${call.namespace}/${call.method}`);
  }

  /** Nothing stops it any more. */
  get isQuitting(): boolean {
    return !this.quitSequence_.active;
  }

  /** The orderly way out. Only the first one runs; others answer false, as does one that the user stops. */
  async quit(relaunch = false, forUpdate = false): Promise<boolean> {
    this.isStartedAgain_ = false;
    if (this.unsavedWork_.isThere && !(await this.unsavedWork_.settle())) return false;
    return this.quitSequence_.run(relaunch === true || this.isStartedAgain_, forUpdate === true);
  }

  /** Answers false when the user stays for what is not saved. */
  async mayLeave(): Promise<boolean> {
    return !this.unsavedWork_.isThere || this.unsavedWork_.settle();
  }

  /** Has the login program forget the account, then starts the client again. */
  async logout(): Promise<void> {
    logger.info('[app] logout');
    if (this.unsavedWork_.isThere && !(await this.unsavedWork_.settle())) return;
    const answered = this.parts_.account.logout().catch((error: unknown) => {
      logger.error(`[app] the login program did not switch the account: ${String(error)}`);
    });
    this.hideWindow_();
    await within(answered, LONGEST_LOGOUT);
    await this.startAnew_();
  }

  /** Resets the local database when the user agrees, then starts the client again. */
  async restartCache(): Promise<void> {
    logger.info('[app] restartCache quit');
    const message = '重置数据库需要重启客户端，是否重启？';
    const question = { title: 'Zyvo', message, buttons: ['取消', '确定'], defaultId: 1 };
    if (!(await this.ask_(question, this.parts_.windows.get('settings')?.window))) return;
    if (this.unsavedWork_.isThere && !(await this.unsavedWork_.settle())) return;
    this.parts_.account.emptyCacheAtEnd();
    this.hideWindow_();
    await this.startAnew_();
  }

  /** Offers to remove an older client that is installed beside this one. */
  checkOutdatedVersion(): Promise<void> {
    return checkOutdatedVersion(this.parts_.shell.dialogs, this.parts_.skipOutdatedCheck);
  }

  /** Without its account or its database the client can't go on, so nobody is asked again. */
  private startAnew_(): Promise<boolean> {
    return this.quitSequence_.run(true, false);
  }

  private confirm_(
    detail: string,
    yes = '确认',
    defaultId = 1,
    settled?: Promise<unknown>,
  ): Promise<boolean> {
    const question = { message: '提示', detail, buttons: ['取消', yes], defaultId };
    return this.ask_(question, this.parts_.windows.inSight(this.page_), settled);
  }

  /** One question at a time: whoever asks meanwhile sees it again, and gets a no. The first button is that. */
  private async ask_(
    question: MessageBoxOptions,
    parent?: ShellWindow,
    settled?: Promise<unknown>,
  ): Promise<boolean> {
    const { dialogs } = this.parts_.shell;
    if (this.question_) {
      dialogs.bringForward();
      return false;
    }
    const answer = dialogs.showMessageBox({ ...question, cancelId: 0 }, parent, settled);
    this.question_ = answer.catch(() => {}).finally(() => (this.question_ = undefined));
    return (await answer).response === 1;
  }

  private macKeys_(): Record<string, () => void> {
    const { windows } = this.parts_;
    return {
      'Command+W': () => windows.hide(this.page_),
      'Command+M': () => windows.minimize(this.page_),
    };
  }

  /** Whatever closes the window, for example Alt+F4: the client goes on, as with its close button. */
  private putAwayInsteadOfClosing_(window: ShellWindow): void {
    window.on('close', (event) => {
      if (!this.quitSequence_.active) return;
      event.preventDefault();
      this.putAway_();
    });
  }

  /** The client goes on. Where no tray leads back to a hidden window, the taskbar does. */
  private putAway_(): void {
    const { windows } = this.parts_;
    if (this.hasWayBack()) windows.hide(this.page_);
    else windows.minimize(this.page_);
  }

  private tellWhetherMaximized_(): void {
    const { window } = this.window() ?? {};
    window?.send('zv:maximized', window.isMaximized() || window.isFullScreen());
  }

  /** From here on nothing opens the main window or quits until the process ends. */
  private hideWindow_(): void {
    this.parts_.windows.hide(this.page_);
    this.stopTrayClicks_();
    this.tray_.menu.setEnabled('focus', false);
    this.tray_.menu.setEnabled('quit', false);
    this.applicationMenu_.setEnabled('quit', false);
  }

  private buildMenu_(): Menu {
    logger.info('[app] build menu');
    return this.parts_.shell.menus.setApplicationMenu(
      applicationMenu(this.menuActions_(), this.menuFacts_()),
    );
  }

  private buildTray_(): Tray {
    logger.info('[app] build tray');
    const tray = this.parts_.shell.createTray(
      this.parts_.trayIcon,
      'Zyvo',
      trayMenu(this.menuActions_(), this.menuFacts_()),
    );
    if (process.platform !== 'darwin') {
      this.stopTrayClicks_ = tray.onClick(() => this.focusOrReOpen());
    }
    return tray;
  }

  private menuActions_(): MenuActions {
    const { windows } = this.parts_;
    return {
      checkForUpdate: () => void this.checkForUpdate(),
      switchAccount: () => void this.logoutWithConfirm(),
      quit: () => void this.quitWithConfirm(),
      showMainWindow: () => this.focusOrReOpen(),
      openDevTools: () => this.window()?.window.openDevTools(),
      closeMainWindow: () => windows.close(this.page_),
      hideMainWindow: () => this.putAway_(),
      minimizeMainWindow: () => windows.minimize(this.page_),
    };
  }

  private menuFacts_(): { version: string; devMode: boolean; platform: NodeJS.Platform } {
    const { version_: version, devMode } = enviroment;
    return { version, devMode, platform: process.platform };
  }

  private bindEvent_(): void {
    const { shell, windows } = this.parts_;
    const channels: Record<string, (...values: unknown[]) => void> = {
      ...this.unsavedWork_.channels,
      'zv:quit': () => void this.quit(),
      'zv:logout': () => void this.logout(),
      'zv:refresh': () => void this.refresh(),
      'zv:minimize': () => windows.minimize(this.page_),
      'zv:maximize': () => {
        if (process.platform === 'darwin') windows.fullscreen(this.page_);
        else windows.maximize(this.page_);
      },
      'zv:maximized': () => this.tellWhetherMaximized_(),
      'zv:close': () => {
        this.putAway_();
        this.closeModal();
      },
      'zv:restartCache': () => void this.restartCache(),
      'zv:openDevTools': () => this.showDevtools(),
      'zv:updateStore': (slice) => this.updateStore(slice),
      'zv:titlebar:close': () => this.closeModal(),
    };
    const { application, messages } = shell;
    const stops = [
      ...Object.entries(channels).map(([channel, run]) =>
        messages.on(channel, (_sender, ...values) => run(...values)),
      ),
      application.on('activate', () => this.focusOrReOpen()),
      application.on('window-all-closed', () => {
        if (process.platform !== 'darwin') void this.quit();
      }),
    ];
    application.on('before-quit', (event) => {
      if (this.quitSequence_.done) return;
      event.preventDefault();
      void this.quit(false, false);
    });
    this.register(
      toDisposable(() => {
        logger.info('[app] dispose');
        for (const stop of stops) stop();
      }),
    );
    application.once('will-quit', () => this.dispose());
  }
}
