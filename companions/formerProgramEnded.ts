import type { Shell } from '../app/shell';

const interval = 200;

/** The browser's profile serves one process at a time; the program before this one may still close. */
export async function formerProgramEnded({
  application,
}: Pick<Shell, 'application'>): Promise<void> {
  while (!(await application.requestSingleInstanceLock())) {
    application.releaseSingleInstanceLock();
    await new Promise((resolve) => setTimeout(resolve, interval));
  }
}
