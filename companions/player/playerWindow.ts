import type { Shell, ShellWindow } from '@shell';
import { VIDEO_CHANNEL, type PlayerDesk, type Video } from './messages';
import type { PlayerScreen } from './playerProgram';

/** The player's one window. A video that comes before the page is there is read by the page itself. */
export class PlayerWindow implements PlayerScreen {
  private window: ShellWindow | undefined;
  private tellOpened = (): void => {};
  readonly opened = new Promise<void>((resolve) => (this.tellOpened = resolve));

  constructor(private readonly shell: Shell) {}

  async open(desk: PlayerDesk): Promise<void> {
    const { shell } = this;
    const published: PlayerDesk = {
      readVideo: () => desk.readVideo(),
      openHelp: () => desk.openHelp(),
      report: (type) => desk.report(type),
    };
    shell.remote.publish('player', () => published);
    const window = shell.createWindow({
      name: 'player',
      width: 960,
      height: 600,
      minWidth: 480,
      minHeight: 320,
      darkTheme: true,
      backgroundColor: '#0f1115',
      preload: '',
      remote: true,
    });
    this.window = window;
    window.on('will-navigate', (event) => event.preventDefault());
    await window.loadPage('player/index.html');
    this.tellOpened();
    // A page may play sound once its user has acted there. Opening the player was such an act.
    await window.evaluate("document.querySelector('video')?.play().catch(() => {})");
  }

  show(video: Video): void {
    this.window?.send(VIDEO_CHANNEL, video);
  }

  bringForward(): void {
    this.window?.focus();
  }
}
