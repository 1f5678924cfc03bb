import { spawn } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import { checkDiskRoom, lacksDiskRoom } from '../transfer/diskRoom';

const ORDER_FILE = 'order';

/**
 * The program can connect to this machine only, asks nobody for peers but the tracker that it is
 * given, and takes no settings from elsewhere.
 */
const fixedOptions = {
  'no-conf': true,
  'no-netrc': true,
  interface: '127.0.0.1',
  'disable-ipv6': true,
  'enable-dht': false,
  'enable-dht6': false,
  'bt-enable-lpd': false,
  'enable-peer-exchange': false,
  'listen-port': '20000-40000',
  'stop-with-process': process.pid,
  'seed-time': 0,
  'max-overall-upload-limit': '1M',
  'file-allocation': 'none',
  // After a crash only the pieces' own digests tell what is there.
  'check-integrity': true,
  'disk-cache': 0,
  'summary-interval': 1,
  'human-readable': false,
  'enable-color': false,
  'show-console-readout': false,
};

export type Option = [name: string, value: string | number | boolean];

export interface TorrentRun {
  /** A magnet link, or a torrent's name in the folder. */
  source: string;
  folder: string;
  /** Must hold no text from outside: a line break would begin another option. */
  options: Option[];
  signal: AbortSignal;
  /** From 0 to 1. */
  onProgress?: (part: number) => void;
}

/** Resolves when all that was asked for has arrived whole. */
export async function runTorrentProgram(run: TorrentRun): Promise<void> {
  const { source, folder, options, signal, onProgress } = run;
  const lines = options.map(([name, value]) => ` ${name}=${value}\n`);
  await writeFile(join(folder, ORDER_FILE), `${source}\n${lines.join('')}`, { mode: 0o600 });
  signal.throwIfAborted();
  const given = Object.entries(fixedOptions).map(([name, value]) => `--${name}=${value}`);
  const program = spawn('aria2c', [...given, '--dir=.', `--input-file=${ORDER_FILE}`], {
    cwd: folder,
    // A proxy that is named there would be one more way out.
    env: { PATH: process.env.PATH },
    stdio: ['ignore', 'pipe', 'ignore'],
    signal,
    killSignal: 'SIGKILL',
  });
  program.stdout.setEncoding('utf8').on('data', (text: string) => {
    const [, done, total] = /^\[#\w+ (\d+)B\/(\d+)B/m.exec(text) ?? [];
    if (Number(total)) onProgress?.(Number(done) / Number(total));
    if (lacksDiskRoom(folder, 0)) program.kill('SIGKILL');
  });
  const code = await new Promise<number | null>((resolve, reject) => {
    program.on('close', resolve);
    program.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') reject(new Refusal(resultCodes.noTorrentProgram));
      else if (!signal.aborted) reject(error);
    });
  });
  signal.throwIfAborted();
  if (code === 0) return;
  checkDiskRoom(folder, 0);
  throw new Refusal(resultCodes.torrentWithoutSource);
}
