import { readdir, readFile } from 'node:fs/promises';
import { setTimeout as delay } from 'node:timers/promises';

/** Ends clients that others started over the same data, such as one that took its own place. */
export async function endLeftovers(dataFolder: string): Promise<void> {
  const left = await processesOf(dataFolder);
  for (const pid of left) signal(pid, 'SIGTERM');
  for (let wait = 0; wait < 50 && left.some((pid) => signal(pid, 0)); wait++) await delay(100);
  for (const pid of await processesOf(dataFolder)) signal(pid, 'SIGKILL');
}

async function processesOf(dataFolder: string): Promise<number[]> {
  const entries = (await readdir('/proc').catch(() => [])).filter((name) => /^\d+$/.test(name));
  const found = await Promise.all(
    entries.map(async (pid) => {
      const [environment, command] = await Promise.all(
        ['environ', 'cmdline'].map((file) => readFile(`/proc/${pid}/${file}`, 'utf8')),
      ).catch(() => ['', '']);
      const isOurs = environment!.split('\0').includes(`ZYVO_DATA=${dataFolder}`);
      return isOurs && command!.includes('main/index.js') ? [Number(pid)] : [];
    }),
  );
  return found.flat();
}

function signal(pid: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(pid, name);
  } catch {
    return false;
  }
}
