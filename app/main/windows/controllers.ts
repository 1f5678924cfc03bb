/*
 * Opens the secondary page windows, each through a controller with fixed options that also wires
 * what its page needs. Windows are shared by name, so a new controller may meet one that is
 * already set up; preview and settings recognise theirs by module-level weak collections and skip
 * the wiring. The other wiring passes new-window addresses through the web check to the external
 * service, or replays update records to a loaded page.
 */
import type { PreviewRequest } from '@bridge';
import type { Shell, ShellWindow } from '@shell/api';
import { enviroment } from '../common';
import { isWebAddress, type ExternalService } from '../links';
import { installContextMenu } from './contextMenu';
import { PageController } from './controller';
import type { WindowsService } from './windowsService';

const previewFields = [
  'fileItem',
  'currentIndex',
  'currentId',
  'teamUin',
  'watermarkText',
] as const;
/**
 * Kept outside the controllers because the answers registered by the first one must read what a
 * later one stores here. An entry also marks its window as set up.
 */
const previewRequests = new WeakMap<ShellWindow, PreviewRequest>();

/** A request that finds the window open takes it over. */
export class UIPreview extends PageController {
  constructor(
    windows: WindowsService,
    shell: Shell,
    external: ExternalService,
    request: PreviewRequest,
  ) {
    super('preview', windows, {
      width: 1200,
      height: 768,
      minWidth: 1200,
      minHeight: 768,
      darkTheme: true,
      backgroundColor: '#17191d',
      debug: enviroment.devMode,
    });
    const window = this.window_!;
    // Has to be read before the request is stored, or a new window would look already open and get
    // no wiring.
    const wasOpen = previewRequests.has(window);
    previewRequests.set(window, request);
    if (wasOpen) {
      // A page that is not there yet reads the latest request when it comes.
      if (windows.get('preview')?.hasPage) window.reload();
      windows.focus('preview');
      return;
    }
    window.setWindowOpenHandler((address, frameName) => {
      if (isWebAddress(address)) void external.open(address, frameName);
    });
    for (const field of previewFields) {
      // Any window may ask on this channel, so one that isn't the preview gets undefined. The
      // request is looked up when the question comes, which lets a reloaded page see the newest.
      const stop = shell.messages.answer(`zv:preview:${field}`, (sender) =>
        sender.window === window ? previewRequests.get(window)?.[field] : undefined,
      );
      this.register({ dispose: stop });
    }
  }
}

const settingsWindowsSetUp = new WeakSet<ShellWindow>();

export class UISettings extends PageController {
  constructor(windows: WindowsService, shell: Shell) {
    super('settings', windows, {
      width: 480,
      height: 459,
      frame: false,
      resizable: false,
      debug: enviroment.devMode,
    });
    const window = this.window_;
    if (!window || settingsWindowsSetUp.has(window)) return;
    settingsWindowsSetUp.add(window);
    installContextMenu(window, shell.menus);
    const stop = shell.messages.on('zv:settings:resize', (sender, width, height) => {
      if (sender.window !== window || !isSize(width) || !isSize(height)) return;
      window.setBounds({ width, height });
    });
    window.once('closed', stop);
  }

  focus(): void {
    this.windows_.focus('settings');
  }
}

export class UIPromly extends PageController {
  constructor(windows: WindowsService, shell: Shell, external: ExternalService) {
    // The window sits in the lower right corner, two pixels from both edges: for a work area that
    // ends at 1920 and 1040, x is 1920 - 331 = 1589 and y is 1040 - 402 = 638.
    const { workArea } = shell.system.primaryDisplay();
    super('promly', windows, {
      width: 329,
      height: 400,
      x: workArea.x + workArea.width - 331,
      y: workArea.y + workArea.height - 402,
      takesFocus: false,
      frame: false,
      resizable: false,
      skipTaskbar: true,
      debug: enviroment.devMode,
    });
    this.window_?.setWindowOpenHandler((address, frameName) => {
      // Emitted before the address is checked, so one that isn't opened counts as a click too.
      this.emit_('click');
      if (isWebAddress(address)) void external.open(address, frameName);
    });
  }
}

export class UIUpdate extends PageController {
  /** The last record of each channel, for a page that comes up after it was sent. */
  private readonly news_ = new Map<string, object>();

  constructor(windows: WindowsService, external: ExternalService) {
    super('update', windows, {
      width: 400,
      height: 250,
      frame: false,
      resizable: false,
      skipTaskbar: true,
      debug: enviroment.devMode,
    });
    this.window_?.setWindowOpenHandler((address, frameName) => {
      if (isWebAddress(address)) void external.open(address, frameName);
    });
    this.window_?.on('did-finish-load', () => {
      for (const [channel, record] of this.news_) this.window_?.send(channel, record);
    });
  }

  focus(): void {
    this.windows_.focus('update');
  }

  setProgress(processed: number, total: number): void {
    this.tell_('zv:update:progress', { processed, total });
  }

  setForce(force: boolean): void {
    this.tell_('zv:update:force', { force });
  }

  setFail(fail: boolean): void {
    this.tell_('zv:update:fail', { fail });
  }

  /**
   * Stores first, then sends, so the load handler can replay what a loading page did not get. A
   * newer record replaces the older of its channel: after 5 of 10 and 6 of 10, only the latter is
   * replayed.
   */
  private tell_(channel: string, record: object): void {
    this.news_.set(channel, record);
    this.window_?.send(channel, record);
  }
}

/**
 * Both bounds are exclusive, so 0 and 10000 are refused, and NaN fails the comparisons.
 */
function isSize(value: unknown): value is number {
  return typeof value === 'number' && value > 0 && value < 10_000;
}
