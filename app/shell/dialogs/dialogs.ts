import type {
  Dialogs,
  Disposer,
  MessageBoxAnswer,
  MessageBoxOptions,
  OpenDialogOptions,
  PathName,
  ShellWindow,
  WindowOptions,
} from '../api';
import { listFolder, listNewFolder } from './folderListing';
import { messageBoxPage } from './messageBoxPage';
import { openDialogPage } from './openDialogPage';

export interface DialogSurroundings {
  /** The program's name, which every box bears. */
  name: string;
  /** Opens a window that counts for nobody but its dialog. */
  openWindow: (options: WindowOptions) => ShellWindow;
  /** Makes a page of the shell's own available and answers its path. */
  servePage: (markup: string) => { path: string; remove: Disposer };
  listen: (window: ShellWindow, listener: (channel: string, argument: unknown) => void) => Disposer;
  getPath: (name: PathName) => string;
  /** False where nobody sees a dialog: it is then logged and answered as if it was closed. */
  canBeAnswered: boolean;
  log: (line: string) => void;
}

/** Message boxes and file dialogs, each a small window with a page of the shell's own. */
export class PageDialogs implements Dialogs {
  private lastFolder?: string;
  private readonly waiting = new Set<ShellWindow>();

  constructor(private readonly surroundings: DialogSurroundings) {}

  bringForward(): void {
    for (const window of this.waiting) window.focus();
  }

  async showMessageBox(
    options: MessageBoxOptions,
    parent?: ShellWindow,
    settled?: Promise<unknown>,
  ): Promise<MessageBoxAnswer> {
    const { canBeAnswered, log } = this.surroundings;
    if (!canBeAnswered) log([options.title, options.message, options.detail].join(' | '));
    const lines = Math.ceil(((options.detail?.length ?? 0) + options.message.length) / 24);
    const size = { width: 420, height: Math.min(480, 150 + lines * 20) };
    const answer = await this.ask(
      'message-box',
      messageBoxPage({ ...options, title: this.titleOf(options.title) }),
      size,
      parent,
      { settled },
    );
    const cancelled = options.cancelId ?? Math.max(0, (options.buttons?.length ?? 1) - 1);
    return (
      (answer as MessageBoxAnswer | undefined) ?? {
        response: cancelled,
        checkboxChecked: options.checkboxChecked ?? false,
      }
    );
  }

  async showErrorBox(
    title: string,
    text: string,
    parent?: ShellWindow,
    settled?: Promise<unknown>,
  ): Promise<void> {
    const options = { title, message: title, detail: text, type: 'error' } as const;
    await this.showMessageBox(options, parent, settled);
  }

  private titleOf(title = ''): string {
    const { name } = this.surroundings;
    return title && !title.includes(name) ? `${title} - ${name}` : title || name;
  }

  async showOpenDialog(
    options: OpenDialogOptions,
    parent?: ShellWindow,
  ): Promise<{ canceled: boolean; filePaths: string[] }> {
    const { getPath } = this.surroundings;
    const start = options.defaultPath ?? this.lastFolder ?? getPath('home');
    const places = [
      { name: '主目录', path: getPath('home') },
      { name: '桌面', path: getPath('desktop') },
      { name: '文档', path: getPath('documents') },
      { name: '下载', path: getPath('downloads') },
      { name: '计算机', path: '/' },
    ];
    const title = options.title ?? (options.kind === 'folder' ? '选择文件夹' : '选择文件');
    const page = openDialogPage({
      options: { ...options, title: this.titleOf(title) },
      places,
      start,
    });
    const size = { width: 760, height: 520 };
    const list = (folder: string, isNew: boolean) => {
      this.lastFolder = folder;
      return isNew ? listNewFolder(folder) : listFolder(folder, options.kind === 'file');
    };
    const answer = await this.ask('open-dialog', page, size, parent, { list });
    const filePaths = Array.isArray(answer)
      ? answer.filter((path) => typeof path === 'string')
      : [];
    return { canceled: filePaths.length === 0, filePaths };
  }

  /**
   * Resolves with what the page answered, or with nothing when its window was closed. `settled` closes
   * it, too.
   */
  private ask(
    name: string,
    markup: string,
    size: { width: number; height: number },
    parent: ShellWindow | undefined,
    more: {
      list?: (folder: string, isNew: boolean) => Promise<unknown>;
      settled?: Promise<unknown>;
    },
  ): Promise<unknown> {
    const { openWindow, servePage, listen, canBeAnswered } = this.surroundings;
    if (!canBeAnswered) return Promise.resolve(undefined);
    const page = servePage(markup);
    const window = openWindow({
      ...{ name, parent, ...size },
      modal: parent !== undefined,
      resizable: name === 'open-dialog',
      maximizable: false,
      preload: '',
    });
    // Window managers keep only the keyboard from the parent of a modal window, not the mouse.
    const release = parent?.holdInput();
    this.waiting.add(window);
    return new Promise((resolve) => {
      let answer: unknown;
      let wanted: string;
      const stop = listen(window, (channel, argument) => {
        if (channel === 'shell:answer') {
          answer = argument;
          release?.();
          window.destroy();
        } else if (channel === 'shell:fit' && typeof argument === 'number') {
          window.setBounds({ height: Math.min(600, argument) });
        } else if (/^shell:(list|make)$/.test(channel) && typeof argument === 'string') {
          wanted = argument;
          // Of a slow folder and one that was opened after it, the later one stays.
          void more.list?.(argument, channel === 'shell:make').then((listing) => {
            if (wanted === argument) window.send('shell:listed', listing);
          });
        }
      });
      window.once('closed', () => {
        this.waiting.delete(window);
        stop();
        release?.();
        page.remove();
        resolve(answer);
      });
      void more.settled?.then(() => window.destroy());
      window.loadPage(page.path).catch(() => window.destroy());
    });
  }
}
