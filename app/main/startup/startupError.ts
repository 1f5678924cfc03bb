/*
 * Puts a failed launch into the log, the terminal and an error box, then exits with code 1. A
 * missing module gets its own text, and the feedback page opens after the box.
 */
import type { Shell } from '@shell';
import { errorWrap, logger } from '../common';
import { productPage } from './productPages';

/** A launch that can't go on says why, and the client ends. */
export async function onStartupError(shell: Shell, error: unknown): Promise<void> {
  const { message } = errorWrap(error);
  logger.error(`start up error ${String(error)}, message ${message}`);
  console.error(`start up error ${message}`);
  try {
    if (isMissingModule(error)) {
      await shell.dialogs.showErrorBox('Zyvo', '模块加载失败,您可以点击确定反馈该问题');
      await shell.system.openExternal(productPage('feedback'));
    } else {
      await shell.dialogs.showErrorBox('Zyvo', `启动失败，请稍后重试\n${message}`);
    }
  } catch (failure) {
    console.error(`the error can't be shown: ${String(failure)}`);
  }
  // Stands after the `try`, so the client ends even if the box fails.
  shell.application.exit(1);
}

function isMissingModule(error: unknown): boolean {
  // Anything can be thrown, even null, hence the `?.`.
  const code = (error as NodeJS.ErrnoException | null)?.code;
  return code === 'MODULE_NOT_FOUND' || code === 'ERR_MODULE_NOT_FOUND';
}
