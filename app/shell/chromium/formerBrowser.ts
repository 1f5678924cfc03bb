import { mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

const LONGEST_END = 10_000;

/**
 * A browser that is still ending holds its profile, and a second one would hand its windows to it. One
 * that has crashed leaves its lock behind. Once this machine has got another name, the browser would
 * take that for another machine's, and ask the user.
 */
export async function formerBrowserEnded(
  folder: string,
  machine = read('/etc/machine-id'),
): Promise<void> {
  const lock = join(folder, 'SingletonLock');
  const until = performance.now() + LONGEST_END;
  while (isHeld(lock, folder)) {
    if (performance.now() > until) return;
    await delay(50);
  }
  const note = join(folder, 'machine');
  if (machine && machine === read(note)) return rmSync(lock, { force: true });
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(note, machine);
}

/** The lock names the process as "host-pid". After a crash, another program may have that number. */
function isHeld(lock: string, folder: string): boolean {
  try {
    const pid = Number(readlinkSync(lock).split('-').pop());
    if (process.platform === 'linux') return read(`/proc/${pid}/cmdline`).includes(folder);
    return pid > 0 && process.kill(pid, 0);
  } catch {
    return false;
  }
}

function read(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
