import { fork, type ChildProcess } from 'node:child_process';
import type { Memory } from './memory';
import {
  SignInCancelled,
  type ScreenState,
  type SignedIn,
  type SignInScreen,
} from './loginProgram';
import type { FromScreen, ToScreen } from './screen/messages';

/** The sign-in screen in a process of its own, which lives as long as the user needs it. */
export class SignInWindow implements SignInScreen {
  private process: ChildProcess | undefined;
  private isShown = false;

  constructor(
    private readonly program: string,
    private readonly memory: Memory,
  ) {}

  ask(notice: string | undefined): Promise<SignedIn> {
    const screen = fork(this.program, { stdio: 'ignore' });
    this.process = screen;
    this.isShown = false;
    const { last, proxy } = this.memory;
    this.tell({ kind: 'open', facts: { notice, last, proxy } });
    return new Promise((resolve, reject) => {
      screen.on('error', reject);
      screen.on('exit', () => reject(new Error('登录窗口意外关闭，请重新启动')));
      screen.on('message', (message: FromScreen) => {
        if (message.kind === 'proxy') {
          this.memory.setProxy(message.proxy);
          return;
        }
        if (message.kind === 'shown') {
          this.isShown = true;
          return;
        }
        if (message.kind === 'signed-in') resolve(message);
        else if (message.kind === 'cancelled') reject(new SignInCancelled());
        else reject(new Error(message.text));
        this.close();
      });
    });
  }

  bringForward(): ScreenState {
    this.tell({ kind: 'front' });
    if (!this.process?.connected) return 'none';
    return this.isShown ? 'shown' : 'coming';
  }

  close(): void {
    if (this.process?.connected) this.process.disconnect();
    this.process = undefined;
  }

  private tell(message: ToScreen): void {
    if (this.process?.connected) this.process.send(message);
  }
}
