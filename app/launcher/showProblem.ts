import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';

/** Nobody who opened the client from the desktop sees the terminal. */
export async function showProblem(programs: string, problem: string): Promise<void> {
  const box = spawn(process.execPath, [join(programs, 'startProblem.js'), problem], {
    stdio: ['ignore', 'inherit', 'inherit'],
    env: { ...process.env, ZYVO_SERVICE: '' },
  });
  process.once('exit', () => box.kill());
  await once(box, 'close');
}
