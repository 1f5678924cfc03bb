import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const PATIENCE = 10_000;

/** Whether the program that reads pictures is absent, or has no Chinese. A slow one is there. */
export function lacksTextRecognition(): Promise<boolean> {
  return promisify(execFile)('tesseract', ['--list-langs'], { timeout: PATIENCE }).then(
    ({ stdout }) => !/^chi_sim\s*$/m.test(stdout),
    ({ killed }: { killed?: boolean }) => !killed,
  );
}
