import { EventEmitter } from 'node:events';
import { access, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { HttpProxy } from '@bridge';
import type { LoginError, LoginInfoMap } from '@native/api/core';
import { enviroment } from '../common';
import { LoginProgramSilent, SessionRefused, type SignInResult } from '../companions';
import type { DownloadService } from '../download';
import type { SDKService } from '../sdk';
import { FakeShell } from '../testing/fakeShell';
import type { UploadService } from '../upload';
import { NativeBridge, type NativeBridgeParts } from './index';

vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }));

const proxy: HttpProxy = {
  proxyUrl: 'proxy.example',
  proxyPort: 8080,
  proxyUser: '',
  proxyPassword: '',
  netType: 'http',
};
const answer: SignInResult = {
  rsp: {
    cmd: 20481,
    data: { login_type: 'kesh', uin: 42, st: 'st', stkey: 'stkey', web_st: 'web' },
  },
  proxy: null,
};

/** Remembers the order of what it was asked for. */
const steps: string[] = [];
let desktop: FakeShell;
let sdk: EventEmitter & { login: ReturnType<typeof vi.fn> };
let refreshed: (message: {
  cmd: number;
  data: { uin?: number; st: string; stkey: string; web_st: string };
}) => void;

const ipc = (): NativeBridgeParts['ipc'] => ({
  logout: async () => undefined,
  quit: async () => void steps.push('login program quit'),
  refresh: () => Promise.reject(new SessionRefused()),
  orderFront: async () => undefined,
  ipcDestroy: async () => void steps.push('channel destroyed'),
  requestNetProxy: vi.fn(),
  netProxyChange: vi.fn(),
  registerRefreshTokenCallback: (callback) => (refreshed = callback),
});

function createBridge(parts: Partial<NativeBridgeParts> = {}): NativeBridge {
  const holder = (name: string) => ({
    setContext: () => void steps.push(`${name} context`),
    setProxy: () => void steps.push(`${name} proxy`),
  });
  return new NativeBridge({
    ipc: ipc(),
    sdk: sdk as unknown as SDKService,
    createUpload: () => holder('upload') as unknown as UploadService,
    createDownload: () => holder('download') as unknown as DownloadService,
    proxyLoaded: () => void steps.push('proxy loaded'),
    setPagesProxy: vi.fn(),
    verifyProxy: () => Promise.resolve(),
    askToSignIn: async () => void steps.push('user asked'),
    findSignIn: async () => undefined,
    cookies: desktop.shell.cookies,
    platform: 'linux',
    ...parts,
  });
}

beforeEach(() => {
  steps.length = 0;
  desktop = new FakeShell();
  sdk = Object.assign(new EventEmitter(), {
    login: vi.fn((_type, _info, succeeded: (type: number, info: LoginInfoMap) => void) =>
      succeeded(6, { 2: '42', 39: 'token' }),
    ),
    request: () => ({ setContext: () => {} }),
    relqRequest: () => ({ setContext: () => {} }),
    updateST: () => void steps.push('tickets updated'),
    stopAwaitingTickets: () => void steps.push('commands ended'),
    setProxy: () => void steps.push('network proxy'),
    destroy: () => void steps.push('sdk destroyed'),
  });
});

describe('signing in', () => {
  it('makes what the account needs, once the proxy is in force', async () => {
    const bridge = createBridge();
    await bridge.login({ ...answer, proxy });
    expect(sdk.login.mock.calls[0]!.slice(0, 2)).toEqual([
      6,
      { 2: '42', 13: '', 23: 'st', 27: 'stkey' },
    ]);
    expect(steps).toEqual([
      'proxy loaded',
      'network proxy',
      'upload context',
      'download context',
      'download proxy',
      'upload proxy',
    ]);
    expect(bridge.loginInfo()).toMatchObject({ loginType: 'kesh', uin: '42', web_st: 'web' });
  });

  it('keeps the tickets of the record fresh', async () => {
    const bridge = createBridge();
    await bridge.login(answer);
    refreshed({ cmd: 20482, data: { st: 'a', stkey: 'b', web_st: 'newer' } });
    sdk.emit('updated', 'other token', '99');
    expect(bridge.loginInfo()).toMatchObject({
      web_st: 'newer',
      accessToken: 'other token',
      accessTokenExpDate: '99',
    });
  });

  it('describes a refusal by the first code and text there are', async () => {
    const error: LoginError = {
      GetSdkCode: () => 0,
      GetRelqCode: () => 17,
      GetBizCode: () => 3,
      GetSdkDesc: () => '',
      GetRelqDesc: () => '',
      GetBizDesc: () => '帐号被冻结',
    };
    sdk.login.mockImplementation((_type, _info, _succeeded, failed) => failed(error, {}));
    await expect(createBridge().login(answer)).rejects.toMatchObject({
      from: 'relq',
      error: '帐号被冻结[17]',
    });
  });

  it('on macOS a broken proxy fails only a sign-in that has not succeeded by then', async () => {
    vi.useFakeTimers();
    const parts = { platform: 'darwin' as const, verifyProxy: () => Promise.reject(new Error()) };
    await createBridge(parts).login({ ...answer, proxy });
    sdk.login.mockImplementation(() => {});
    const hanging = createBridge(parts).login({ ...answer, proxy });
    const failure = expect(hanging).rejects.toMatchObject({ from: 'proxy' });
    await vi.advanceTimersByTimeAsync(10_000);
    await failure;
    vi.useRealTimers();
  });
});

describe('when the tickets have ended', () => {
  const fresh = { cmd: 20482, data: { st: 'a', stkey: 'b', web_st: 'c' } };
  const settled = () => new Promise(setImmediate);

  it('gets others, and asks the user only when there are none or they open nothing', async () => {
    const bridge = createBridge();
    await bridge.login(answer);
    const refresh = vi.spyOn(bridge, 'refresh').mockImplementation(async () => refreshed(fresh));
    steps.length = 0;
    sdk.emit('relogin');
    expect(steps).toEqual(['tickets updated']);
    sdk.emit('relogin');
    expect(steps).toEqual(['tickets updated', 'user asked']);
    expect(bridge.loginInfo().loginState).toBe('0');

    refresh.mockRestore();
    sdk.emit('updated', 'token', '99');
    expect(bridge.loginInfo().loginState).toBe('1');
    sdk.emit('relogin');
    await settled();
    expect(steps).toEqual(['tickets updated', 'user asked', 'user asked']);
  });

  it('starts anew for somebody else, whose tickets serve nothing of the one before', async () => {
    const bridge = createBridge();
    await bridge.login(answer);
    const leave = vi.fn();
    bridge.onLogOutCallback(leave);
    steps.length = 0;
    refreshed({ ...fresh, data: { ...fresh.data, uin: 43 } });
    expect(leave).toHaveBeenCalledExactlyOnceWith(true, false);
    expect(steps).toEqual([]);
  });

  it('waits for the service, but not for a login program that is gone', async () => {
    const refresh = vi.fn(() => Promise.reject(new LoginProgramSilent()));
    for (let tries = 0; tries < 9; tries += 1) refresh.mockRejectedValueOnce(new Error('away'));
    const bridge = createBridge({ ipc: { ...ipc(), refresh } });
    await expect(bridge.refresh()).rejects.toBeInstanceOf(LoginProgramSilent);
    expect(refresh).toHaveBeenCalledTimes(11);
    expect(steps).toEqual(['commands ended']);
  });

  it('says nothing to a user who leaves the account', async () => {
    const bridge = createBridge();
    await bridge.login(answer);
    steps.length = 0;
    await bridge.logout();
    sdk.emit('relogin');
    await settled();
    expect(steps).toEqual([]);
  });
});

it('empties the cache only once the engines have ended', async () => {
  const bridge = createBridge();
  const leftover = join(enviroment.cachePath, 'leftover');
  await mkdir(enviroment.cachePath, { recursive: true });
  await writeFile(leftover, '');
  bridge.emptyCacheAtEnd();
  await access(leftover);
  expect(steps).toEqual([]);
  await bridge.close();
  expect(steps).toEqual(['sdk destroyed', 'login program quit', 'channel destroyed']);
  await expect(access(leftover)).rejects.toThrow();
});
