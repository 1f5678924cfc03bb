import type { Shell } from '@shell';

const INTERVAL = 200;
const LONGEST_WAIT = 15_000;

/** The browser's profile serves one process at a time; the program before this one may still close. */
export async function formerProgramEnded({
  application,
}: Pick<Shell, 'application'>): Promise<void> {
  const until = performance.now() + LONGEST_WAIT;
  while (!(await application.requestSingleInstanceLock())) {
    if (performance.now() > until) throw new Error('上一个窗口没有关闭，请稍后重试');
    application.releaseSingleInstanceLock();
    await new Promise((resolve) => setTimeout(resolve, INTERVAL));
  }
}
