import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const PATIENCE = 60_000;

/**
 * The beginning of a file on a server. Another program reads it: this one would stand still with the server,
 * and with the file open it could start no other program either.
 */
export async function readFar(path: string, length: number): Promise<Buffer> {
  const { stdout } = await promisify(execFile)('head', ['-c', `${length}`, path], {
    encoding: 'buffer',
    maxBuffer: length + 1,
    timeout: PATIENCE,
    killSignal: 'SIGKILL',
  });
  return stdout;
}
