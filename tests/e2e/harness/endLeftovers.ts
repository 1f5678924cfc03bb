import { readdir, readFile } from 'node:fs/promises';
import { setTimeout as delay } from 'node:timers/promises';

/** Ends whatever else was started over the data folder, such as a client that took its own place. */
export async function endLeftovers(dataFolder: string): Promise<void> {
  for (const pid of await processesOf(dataFolder, 'main/index.js')) signal(pid, 'SIGTERM');
  await untilEnded(dataFolder, 'main/index.js');
  for (const pid of await processesOf(dataFolder)) signal(pid, 'SIGKILL');
  // Until then they may write into the folder, which could not be removed.
  await untilEnded(dataFolder);
}

/** Or for ten seconds. */
async function untilEnded(dataFolder: string, program?: string): Promise<void> {
  for (let wait = 0; wait < 100; wait++) {
    if ((await processesOf(dataFolder, program)).length === 0) return;
    await delay(100);
  }
}

/** The processes that were started for the data folder, with `program` in their command line. */
export async function processesOf(dataFolder: string, program = ''): Promise<number[]> {
  const entries = (await readdir('/proc').catch(() => [])).filter((name) => /^\d+$/.test(name));
  const found = await Promise.all(
    entries.map(async (pid) => {
      const read = (file: string) => readFile(`/proc/${pid}/${file}`, 'utf8').catch(() => '');
      const [environment, command] = await Promise.all([read('environ'), read('cmdline')]);
      const isOurs =
        environment.split('\0').includes(`ZYVO_DATA=${dataFolder}`) ||
        command.includes(`--user-data-dir=${dataFolder}/`);
      return isOurs && command.includes(program) ? [Number(pid)] : [];
    }),
  );
  return found.flat();
}

function signal(pid: number, name: NodeJS.Signals): void {
  try {
    process.kill(pid, name);
  } catch {
    // It has ended by itself.
  }
}
