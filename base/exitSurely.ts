import { spawn } from 'node:child_process';
import { currentMounts } from './mounts';

/** Its `$PPID` is the process that ends. */
const KILL_LATE = 'for second in 1 2 3; do sleep 1; kill -0 $PPID || exit; done; kill -KILL $PPID';

/**
 * Ends this process. By itself it would wait for all its threads, and one of them may stand still with a
 * server that is away.
 */
export function exitSurely(code: number): never {
  if (currentMounts().some(({ isFar }) => isFar)) {
    const options = { detached: true, stdio: 'ignore', env: { PATH: process.env.PATH } } as const;
    spawn('sh', ['-c', KILL_LATE], options).on('error', () => {});
  }
  process.exit(code);
}
