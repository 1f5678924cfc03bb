import { EventEmitter } from 'node:events';
import { access, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { HttpProxy } from '@bridge';
import type { LoginError, LoginInfoMap } from '@native/api/core';
import { enviroment } from '../common';
import { SessionRefused, type SignInResult } from '../companions';
import type { DownloadService } from '../download';
import type { SDKService } from '../sdk';
import { FakeShell } from '../testing/fakeShell';
import type { UploadService } from '../upload';
import { NativeBridge, type NativeBridgeParts } from './index';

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
  data: { st: string; stkey: string; web_st: string };
}) => void;

function createBridge(parts: Partial<NativeBridgeParts> = {}): NativeBridge {
  const holder = (name: string) => ({
    setContext: () => void steps.push(`${name} context`),
    setProxy: () => void steps.push(`${name} proxy`),
  });
  return new NativeBridge({
    ipc: {
      logout: async () => undefined,
      quit: async () => void steps.push('login program quit'),
      error: async () => void steps.push('session forgotten'),
      refresh: () => Promise.reject(new SessionRefused()),
      orderFront: async () => undefined,
      ipcDestroy: async () => void steps.push('channel destroyed'),
      requestNetProxy: vi.fn(),
      netProxyChange: vi.fn(),
      registerRefreshTokenCallback: (callback) => (refreshed = callback),
    },
    sdk: sdk as unknown as SDKService,
    createUpload: () => holder('upload') as unknown as UploadService,
    createDownload: () => holder('download') as unknown as DownloadService,
    proxyLoaded: () => void steps.push('proxy loaded'),
    setPagesProxy: vi.fn(),
    verifyProxy: () => Promise.resolve(),
    dialogs: desktop.shell.dialogs,
    mainWindow: () => undefined,
    closeDrive: async () => void steps.push('drive closed'),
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

it('tells the user once that the login has run out, then starts the client again', async () => {
  const loggedOut = vi.fn();
  const mainWindow = desktop.shell.createWindow({});
  const asked = vi.spyOn(desktop.shell.dialogs, 'showMessageBox');
  createBridge({ mainWindow: () => mainWindow }).onLogOutCallback(loggedOut);
  sdk.emit('relogin');
  sdk.emit('relogin');
  await vi.waitFor(() => expect(loggedOut).toHaveBeenCalledWith(true, false));
  expect(asked).toHaveBeenCalledExactlyOnceWith(expect.anything(), mainWindow);
  expect(steps).toEqual(['session forgotten', 'drive closed']);
  expect(loggedOut).toHaveBeenCalledTimes(1);
});

it('tells a user again who stops the way out, for nothing else can be done', async () => {
  const asked = vi.spyOn(desktop.shell.dialogs, 'showMessageBox');
  const leave = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  createBridge().onLogOutCallback(leave);
  sdk.emit('relogin');
  await vi.waitFor(() => expect(leave).toHaveBeenCalledTimes(2));
  expect(asked).toHaveBeenCalledTimes(2);
});

it('does not tell a user who leaves the account that its login has run out', async () => {
  const asked = vi.spyOn(desktop.shell.dialogs, 'showMessageBox');
  let refuse = () => {};
  const refusal = new Promise<never>((_, reject) => (refuse = () => reject(new SessionRefused())));
  const bridge = createBridge();
  vi.spyOn(bridge, 'refresh').mockReturnValue(refusal);
  sdk.emit('relogin');
  await bridge.logout();
  refuse();
  sdk.emit('relogin');
  await new Promise(setImmediate);
  expect(asked).not.toHaveBeenCalled();
});

it('ends the engines before it empties their cache, and asks the login program once', async () => {
  const bridge = createBridge();
  const leftover = join(enviroment.cachePath, 'leftover');
  await mkdir(enviroment.cachePath, { recursive: true });
  await writeFile(leftover, '');
  await bridge.restartForClearCache();
  await bridge.close();
  expect(steps).toEqual(['sdk destroyed', 'login program quit', 'channel destroyed']);
  await expect(access(leftover)).rejects.toThrow();
  await access(enviroment.cachePath);
});
