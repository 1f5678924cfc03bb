import type { Shell, ShellWindow } from '@shell';

const COMES_AFTER = 500;

type OtherWindow = 'none' | 'coming' | 'shown';

/** Where the links of its page lead. */
export interface WaysOn {
  openOwnDrive(): void;
  openProxy(): void;
  quit(): void;
}

/**
 * Says that the client is connecting while nothing else of it is on the screen. Closing it ends the
 * client.
 */
export class ConnectingWindow {
  private window_: ShellWindow | undefined;
  private isOver_ = false;

  constructor(
    private readonly shell_: Pick<Shell, 'application' | 'createWindow' | 'headless'>,
    private readonly ways_: WaysOn,
    /** Its address, unless it is the user's own service. */
    private readonly service_ = '',
  ) {}

  /** Stays until the work ends. `findOther` tells of a window that takes its place. */
  async during<Value>(
    work: Promise<Value>,
    findOther: () => Promise<OtherWindow> = async () => 'none',
  ): Promise<Value> {
    let isDone = false;
    let timer: NodeJS.Timeout | undefined;
    const look = async (): Promise<void> => {
      const other = await findOther();
      if (isDone || this.isOver_) return;
      if (other === 'shown') return this.hide_();
      if (other === 'none') this.show_();
      timer = setTimeout(() => void look(), COMES_AFTER);
    };
    // Asked for sooner, it would take the browser's first window from the main one, only to go at once.
    const begin = (): void => {
      if (!isDone) timer = setTimeout(() => void look(), COMES_AFTER);
    };
    this.shell_.application.whenReady().then(begin, () => {});
    try {
      return await work;
    } finally {
      isDone = true;
      clearTimeout(timer);
    }
  }

  close(): void {
    this.isOver_ = true;
    this.hide_();
  }

  private show_(): void {
    if (this.window_) return;
    if (this.shell_.headless) console.log(`正在连接服务器… ${this.service_}`.trim());
    const window = this.shell_.createWindow({
      name: 'connecting',
      width: 360,
      height: 176,
      resizable: false,
      maximizable: false,
      backgroundColor: '#ffffff',
    });
    this.window_ = window;
    window.once('closed', () => {
      if (this.window_ !== window) return;
      this.isOver_ = true;
      this.ways_.quit();
    });
    window.setWindowOpenHandler((_address, target) => {
      if (target === 'own') this.ways_.openOwnDrive();
      if (target === 'proxy') this.ways_.openProxy();
      if (target === 'quit') window.close();
    });
    window.loadPage(`connecting/index.html#${encodeURIComponent(this.service_)}`).catch(() => {});
  }

  private hide_(): void {
    const window = this.window_;
    this.window_ = undefined;
    window?.destroy();
  }
}
