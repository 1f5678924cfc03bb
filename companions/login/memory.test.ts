import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { ownServiceFile } from '@base/settings';
import { Memory } from './memory';
import type { Session } from './records';

const ours = 'http://zyvo.localhost:21080';
const remote = 'http://192.168.1.20:21080';
const session = { login_type: 'kesh', account: 'lin', refresh_ticket: 'secret' } as Session;
let path: string;

beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), 'memory-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  path = join(folder, 'session.json');
});

it('gives a session and the secret of the machine to the service that they belong to', () => {
  const { machine } = new Memory(path, ours);
  new Memory(path, ours).remember(session, true);
  const elsewhere = new Memory(path, remote);
  expect(elsewhere.session).toBeUndefined();
  expect(elsewhere.last?.account).toBe('lin');
  expect(elsewhere.machine).not.toBe(machine);
  elsewhere.remember({ ...session, account: 'mira' }, true);
  expect(new Memory(path, ours)).toMatchObject({ session, machine });
  expect(new Memory(path, remote).session?.account).toBe('mira');
});

it("stays signed in to the user's own service at another port, and tells that to nobody at the former one", () => {
  const applicationData = dirname(path);
  vi.stubEnv('ZYVO_DATA', applicationData);
  onTestFinished(() => void vi.unstubAllEnvs());
  new Memory(path, ours).remember(session, true);
  mkdirSync(dirname(ownServiceFile(applicationData, 'port')));
  writeFileSync(ownServiceFile(applicationData, 'port'), '21999');
  const moved = 'http://zyvo.localhost:21999';
  const { machine } = new Memory(path, moved);
  expect(new Memory(path, moved)).toMatchObject({ session, machine });
  const stranger = new Memory(path, ours);
  expect(stranger.session).toBeUndefined();
  expect(stranger.machine).not.toBe(machine);
  expect(new Memory(path, moved)).toMatchObject({ session, machine });
});

it('keeps what earlier versions remembered for the service of this machine', () => {
  writeFileSync(path, JSON.stringify({ session, machine: 'old' }));
  expect(new Memory(path, remote).session).toBeUndefined();
  expect(new Memory(path, ours)).toMatchObject({ session, machine: 'old' });
});
