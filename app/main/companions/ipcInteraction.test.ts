import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { CompanionConnection, type CompanionRequest } from '@protocol/frames/companionConnection';
import { IPCInteraction } from './ipcInteraction';
import { IPCMessageCommand as Command, IPCMessageType } from '@protocol/frames/ipcMessage';
import { IPCService } from './ipcService';

const tickets = { login_type: 'kesh', uin: 7, st: 's', stkey: 'k', web_st: 'w' };
const httpProxy = { proxy_type: 'http', url: 'proxy', net_port: 8080, user: '', password: '' };

let folder: string;
let path: string;
let channel: IPCService;
let conversation: IPCInteraction;
let program: CompanionConnection;
let asked: CompanionRequest[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'conversation-'));
  path = join(folder, 'login.sock');
  const bounds = { connection: 300, answer: 200, refresh: 200 };
  conversation = new IPCInteraction(() => (channel = new IPCService(undefined, path)), bounds);
  asked = [];
});

afterEach(() => {
  channel.destroy();
  rmSync(folder, { recursive: true });
});

async function connectProgram() {
  program = await vi.waitFor(() => CompanionConnection.open(path));
  program.on('request', (request) => asked.push(request));
}

function notify(cmd: number, data?: unknown) {
  const answer = vi.fn();
  program.send(IPCMessageType.LOGIN, { cmd, data }, answer);
  return answer;
}

async function expectAsked(...commands: number[]) {
  await vi.waitFor(() => expect(asked.map(({ cmd }) => cmd)).toEqual(commands));
}

describe('signing in', () => {
  it.each([
    [httpProxy, { proxyUrl: 'proxy', proxyPort: 8080, netType: 'http' }],
    [{ ...httpProxy, url: '' }, { netType: 'none' }],
    [{ ...httpProxy, proxy_type: 'none' }, null],
  ])('asks for the tickets, then for the proxy %j', async (proxyData, proxy) => {
    const signedIn = conversation.login();
    await connectProgram();
    await expectAsked(Command.REQUEST_LOGIN);
    expect(asked[0]!.data).toEqual({ request_type: 'login' });
    const answer = notify(Command.NOTIFY_LOGIN_INFO, tickets);
    await expectAsked(Command.REQUEST_LOGIN, Command.REQUSET_NET_PROXY);
    expect(answer).toHaveBeenCalledWith({ cmd: 0x5001, errcode: 0, errmsg: '' });
    notify(Command.NOTIFY_NET_PROXY, proxyData);
    const result = await signedIn;
    expect(result.rsp).toEqual({ cmd: 0x5001, data: tickets });
    if (proxy) expect(result.proxy).toMatchObject(proxy);
    else expect(result.proxy).toBeNull();

    const late = [notify(Command.CLIENT_QUIT), notify(Command.NOTIFY_LOGIN_INFO, tickets)];
    const refreshed = notify(Command.NOTIFY_REFRESH_TOKEN, tickets);
    await vi.waitFor(() => expect(refreshed).toHaveBeenCalled());
    for (const unanswered of late) expect(unanswered).not.toHaveBeenCalled();
  });

  it.each([
    [undefined, { from: 'ipc' }],
    [{ errmsg: '密码错误' }, { from: 'login', error: '密码错误' }],
  ])('fails when the program gives up with %j', async (data, failure) => {
    const signedIn = conversation.login();
    await connectProgram();
    await expectAsked(Command.REQUEST_LOGIN);
    notify(Command.CLIENT_QUIT, data);
    await expect(signedIn).rejects.toEqual(failure);
  });

  it('gives up on a program that never connects, or has gone', async () => {
    await expect(conversation.login()).rejects.toMatchObject({ from: 'login' });
    await connectProgram();
    const failed = expect(conversation.login()).rejects.toMatchObject({ from: 'login' });
    await program.close();
    await failed;
  });

  it('leaves the user all the time they need', async () => {
    const signedIn = conversation.login();
    await connectProgram();
    await new Promise((resolve) => setTimeout(resolve, 500));
    notify(Command.CLIENT_QUIT);
    await expect(signedIn).rejects.toEqual({ from: 'ipc' });
  });
});

it('hands every fresh ticket to the standing listener, asked for or not', async () => {
  const listener = vi.fn();
  conversation.registerRefreshTokenCallback(listener);
  const refreshed = conversation.refresh();
  await connectProgram();
  await expectAsked(Command.REFRESH_TOKEN);
  notify(Command.NOTIFY_REFRESH_TOKEN, tickets);
  await expect(refreshed).resolves.toMatchObject({ data: tickets });
  notify(Command.NOTIFY_REFRESH_TOKEN, tickets);
  await vi.waitFor(() => expect(listener).toHaveBeenCalledTimes(2));
});

it('never waits without an end for a silent program', async () => {
  conversation.open();
  await connectProgram();
  await expect(conversation.quit()).resolves.toBeUndefined();
  await expect(conversation.orderFront(1)).resolves.toBeUndefined();
  await expect(conversation.logout()).rejects.toThrow('did not answer');
  await expect(conversation.refresh()).rejects.toThrow('did not answer');
});
