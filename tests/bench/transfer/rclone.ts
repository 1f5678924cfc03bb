/*
 * Starts an rclone server on a free local port, waits until it answers a listing, and times one
 * `rclone copy` against it. For `up` the server holds an empty temporary folder and the given one
 * is sent there; for `down` it serves the given folder and the copy lands in the temporary one.
 * Server and temporary folder go at the end, also after a failure.
 */
import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { freePort } from '@tests/e2e/harness/freePort';
import { run, timeToDisk } from './onDisk';

/** Milliseconds that `rclone copy` takes to or from a server of its own. */
export async function rcloneCopy(
  folder: string,
  protocol: 'webdav' | 'sftp',
  way: 'up' | 'down',
): Promise<number> {
  const home = mkdtempSync(join(tmpdir(), 'rclone-bench-'));
  const options = { env: { ...process.env, HOME: home } };
  const [copies, port] = [join(home, 'copies'), await freePort()];
  mkdirSync(copies);
  const serve = ['serve', protocol, way === 'up' ? copies : folder, '--addr', `127.0.0.1:${port}`];
  const login = ['--user', 'bench', '--pass', 'bench'];
  const server = spawn('rclone', [...serve, ...login], { ...options, stdio: 'ignore' });
  try {
    // A remote written out in a connection string needs its password in rclone's obscured form,
    // while `serve` takes it plain.
    const password = (await run('rclone', ['obscure', 'bench'])).stdout.trim();
    const place =
      protocol === 'webdav' ? `url='http://127.0.0.1:${port}'` : `host=127.0.0.1,port=${port}`;
    const remote = `:${protocol},${place},user=bench,pass=${password}:`;
    const list = () => run('rclone', ['lsd', remote, '--low-level-retries', '1'], options);
    // A failed listing means that the server isn't up yet. The 101st failure ends the wait, after
    // 100 pauses of 100 ms.
    for (let tries = 0; !(await list().catch(() => undefined)); tries += 1) {
      if (tries === 100) throw new Error(`rclone serves no ${protocol}`);
      await delay(100);
    }
    const limits = protocol === 'sftp' ? ['--transfers', '2'] : [];
    const ends = way === 'up' ? [folder, `${remote}copy`] : [remote, copies];
    return await timeToDisk(() => run('rclone', ['copy', ...ends, ...limits], options));
  } finally {
    server.kill('SIGKILL');
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
  }
}
