import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { logger } from '../common';

/** Notes whether macOS translates this process from another processor's code. */
export async function InitProcessEnvironment(): Promise<void> {
  if (process.platform !== 'darwin') return;
  const { stdout } = await promisify(execFile)('sysctl', ['-in', 'sysctl.proc_translated']);
  const isTranslated = stdout.trim() === '1';
  logger.info(`app current is running under rosetta translation? ${isTranslated}`);
}
