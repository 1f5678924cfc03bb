import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/**
 * Whatever is started from here reads the names of files by the locale. Where one is named that the system
 * lacks, or none, the browser would die of a file with an "ü" in its name.
 */
export async function useUtf8(): Promise<void> {
  if (process.platform !== 'linux') return;
  const isInUse = await promisify(execFile)('locale', ['charmap']).then(
    ({ stdout, stderr }) => stdout.trim() === 'UTF-8' && !stderr.includes('LC_ALL'),
    () => true,
  );
  if (!isInUse) process.env.LC_ALL = 'C.UTF-8';
}
