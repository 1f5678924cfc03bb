import type { Messages } from '@shell/api';
import type { WindowsService } from '../windows';

export type NoticeChoice = 'confirm' | 'cancel' | 'close';

/** Asks the user something in the main window's own look. */
export class RenderNotice {
  private messageId_ = 0;
  private readonly responsePool_ = new Map<number, (choice: NoticeChoice) => void>();

  constructor(
    private readonly windows_: WindowsService,
    messages: Messages,
    private readonly mainPage_: string,
  ) {
    messages.on('nativeNotice', (sender, id, choice) => {
      if (sender.window !== this.windows_.get(this.mainPage_)?.window) return;
      this.responsePool_.get(Number(id))?.(choice as NoticeChoice);
    });
  }

  /** Resolves with the button that was pressed; "close" when the notice was closed, or is gone with its page. */
  async show(
    title = '',
    msg = '',
    hint = '',
    confirm = '确定',
    cancel = '取消',
  ): Promise<NoticeChoice> {
    const main = this.windows_.get(this.mainPage_);
    if (!main) throw new Error('There is no main window to show the notice in');
    const id = this.messageId_++;
    return new Promise((resolve) => {
      const respond = (choice: NoticeChoice) => {
        for (const stop of stops) stop();
        this.responsePool_.delete(id);
        resolve(choice);
      };
      const ends = ['closed', 'page-gone'] as const;
      const stops = ends.map((end) => main.window.once(end, () => respond('close')));
      this.responsePool_.set(id, respond);
      main.send('nativeNotice', { title, msg, hint, id, confirm, cancel });
    });
  }
}
