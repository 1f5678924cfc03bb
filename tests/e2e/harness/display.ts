import { spawn } from 'node:child_process';

export interface Display {
  /** What `DISPLAY` is set to. */
  name: string;
  close(): void;
}

/** A display that nobody sees. Rejects where `Xvfb` is missing. */
export function startDisplay(): Promise<Display> {
  const options = ['-displayfd', '3', '-noreset', '-screen', '0', '1440x900x24'];
  const server = spawn('Xvfb', options, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.once('exit', (code) => reject(new Error(`Xvfb ended with ${code}`)));
    server.stdio[3]!.once('data', (number: Buffer) => {
      resolve({ name: `:${number.toString().trim()}`, close: () => void server.kill() });
    });
  });
}
