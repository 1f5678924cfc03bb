import type { Shell } from '@shell';
import { enviroment, logger, relaunchOptions } from '../common';

/** Why nobody is signed in. Other fields of such a record may hold tickets. */
export interface LoginProblem {
  from?: string;
  error?: string;
  /** The service was away, or the user will be asked. */
  mayTryAgain?: boolean;
}

export interface LoginErrorParts {
  shell: Pick<Shell, 'application' | 'dialogs' | 'headless'>;
  /** Has the login program forget an account that the service refused: the next start asks for one. */
  switchAccount(): Promise<unknown>;
  /** Passes on what the next start must not lose. */
  beforeRelaunch(): void;
  closes: (() => Promise<unknown>)[];
  forceQuit(): void;
  platform?: NodeJS.Platform;
}

/** Tells the user why the sign-in failed and starts again; a sign-in they closed just ends. */
export async function onLoginError(problem: LoginProblem, parts: LoginErrorParts): Promise<void> {
  const { application, dialogs, headless } = parts.shell;
  if (problem.from === 'ipc') return application.quit();
  let isOver = false;
  let allowQuit = () => {};
  // The shell would end before everything is closed.
  const quitAsked = new Promise<void>((resolve) => {
    allowQuit = application.on('before-quit', (event) => {
      event.preventDefault();
      isOver = true;
      resolve();
    });
  });
  const { from, error } = problem;
  logger.error(`[login] error: ${from ?? ''} ${error ?? String(problem)}`);
  const text = textFor(problem);
  if (headless) console.error(text);
  await dialogs.showErrorBox('登录', text, undefined, quitAsked);
  const forgetRefused = async (): Promise<boolean> => {
    if (from === 'relq') await parts.switchAccount();
    return true;
  };
  // Whoever quits instead of answering finds things as they were.
  const startsAnew = !isOver && (await forgetRefused().catch(() => false));
  await Promise.allSettled(parts.closes.map((close) => close()));
  allowQuit();
  // Without a display nobody could choose another account: the same one would fail for ever.
  if (startsAnew && !headless) {
    parts.beforeRelaunch();
    application.relaunch({ args: relaunchOptions() });
  }
  if ((parts.platform ?? process.platform) === 'win32') {
    application.quit();
    setTimeout(parts.forceQuit, 1000);
  }
  application.exit(0);
}

function textFor({ from, error }: LoginProblem): string {
  if (enviroment.devMode) {
    return `登录遇到问题，请稍后重试[login] error: ${JSON.stringify({ from, error })}`;
  }
  if (from === 'proxy' || from === 'login') return error ?? '';
  return `登录遇到问题，请检查网络(${error ? `relq: ${error}` : ''})`;
}
