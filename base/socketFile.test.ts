/*
 * Runs a real server on a socket file in a temporary folder, and checks that a start is handed to
 * it only while that folder belongs to the current user.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { tellRunningInstance } from './client/runningInstance';

it.skipIf(process.platform === 'win32')(
  'hands no start to who has made the folder of the socket as another user',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'socket-'));
    const heard = vi.fn();
    const server = createServer((socket) =>
      socket.on('data', (data) => socket.end(heard(data) ?? 'ok')),
    );
    onTestFinished(() => void server.close());
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const path = join(folder, 'x.sock');
    await once(server.listen(path), 'listening');
    const tell = () => tellRunningInstance(path, { argv: [], workingFolder: '' });
    expect(await tell()).toBe('told');

    // The folder stays as it is; only the reported user changes, so its owner no longer matches.
    const user = process.getuid!();
    vi.spyOn(process, 'getuid').mockReturnValue(user + 1);
    onTestFinished(() => void vi.restoreAllMocks());
    expect(await tell()).toBe('nobody');
    // The one call is from the first start: the second sent nothing to the server.
    expect(heard).toHaveBeenCalledOnce();
  },
);
