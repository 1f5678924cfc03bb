import type { Shell } from '@shell';
import { enviroment, logger, relaunchOptions } from '../common';

/** Why nobody is signed in. Other fields of such a record may hold tickets. */
export interface LoginProblem {
  from?: string;
  error?: string;
  isUnreachable?: boolean;
}

export interface LoginErrorParts {
  shell: Pick<Shell, 'application' | 'dialogs' | 'headless'>;
  /** Has the login program forget an account that the service refused: the next start asks for one. */
  switchAccount(): Promise<unknown>;
  /** In its place after any other failure, which is no reason to forget anybody. */
  keepAccount(): Promise<unknown>;
  /** Passes on what the next start must not lose. */
  beforeRelaunch(): void;
  closes: (() => Promise<unknown>)[];
  forceQuit(): void;
  /** Resolves when the user is signed in after all: the network may only have been late. */
  comeback?: (isAnswered: AbortSignal) => Promise<unknown>;
  platform?: NodeJS.Platform;
}

/**
 * Tells the user why the sign-in failed and starts again; a sign-in they closed just ends. Answers true
 * when they are signed in after all.
 */
export async function onLoginError(
  problem: LoginProblem,
  parts: LoginErrorParts,
): Promise<boolean> {
  const { application, dialogs, headless } = parts.shell;
  if (problem.from === 'ipc') {
    application.quit();
    return false;
  }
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
  let isSignedIn = false;
  const answered = new AbortController();
  const comeback = parts.comeback?.(answered.signal).then(() => (isSignedIn = true));
  const { from, error } = problem;
  logger.error(`[login] error: ${from ?? ''} ${error ?? String(problem)}`);
  const text = textFor(problem);
  if (headless) console.error(text);
  await dialogs.showErrorBox('登录', text, Promise.race([quitAsked, comeback ?? quitAsked]));
  answered.abort();
  if (isSignedIn && !isOver) {
    allowQuit();
    return true;
  }
  const isRefused = from === 'relq' && !problem.isUnreachable;
  const settleAccount = async (): Promise<boolean> => {
    await (isRefused ? parts.switchAccount() : parts.keepAccount());
    return true;
  };
  // Whoever quits instead of answering finds things as they were.
  const startsAnew = !isOver && (await settleAccount().catch(() => false));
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
  return false;
}

function textFor({ from, error }: LoginProblem): string {
  if (enviroment.devMode) {
    return `登录遇到问题，请稍后重试[login] error: ${JSON.stringify({ from, error })}`;
  }
  if (from === 'proxy' || from === 'login') return error ?? '';
  return `登录遇到问题，请检查网络(${error ? `relq: ${error}` : ''})`;
}
