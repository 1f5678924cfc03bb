/*
 * Runs `LoginProgram` in the test's own process, between the client's real side of the
 * conversation and a real test service. The two sides talk through a socket in a temporary folder,
 * where the remembered session lies as well. Tests start a program, call the client's methods on
 * `conversation`, and then look at the answers, the memory file or the service itself. The sign-in
 * window is a mock. A test that starts a second program first lets the former one quit, since both
 * use the same channel.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { CompanionConnection } from '@protocol/frames/companionConnection';
import { IPCInteraction, SessionRefused } from '@main/companions/ipcInteraction';
import { IPCService } from '@main/companions/ipcService';
import { startTestService, TEST_PASSWORD, type TestService } from '@service/testing';
import { AccountService, ServiceUnreachable } from './accountService';
import {
  LoginProgram,
  SignInCancelled,
  type LoginProgramParts,
  type SignInScreen,
} from './loginProgram';
import { Memory } from './memory';
import type { Credentials, Session } from './records';

const lin: Credentials = { login_type: 'kesh', account: 'lin', password: TEST_PASSWORD };
const signIn = 600_000;

let folder: string;
let memoryPath: string;
let service: TestService;
let channel: IPCService;
let conversation: IPCInteraction;
let ended: ReturnType<typeof vi.fn>;
let screen: { [Name in keyof SignInScreen]: ReturnType<typeof vi.fn> };

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'login-'));
  memoryPath = join(folder, 'login', 'session.json');
  const lifetimes = { signIn, refresh: 10 * signIn, session: signIn };
  service = await startTestService({ lifetimes });
  await service.addUser('lin');
  channel = new IPCService(undefined, join(folder, 'login.sock'));
  conversation = new IPCInteraction(() => channel);
  ended = vi.fn();
  // Without an answer set by the test, `ask` gives undefined, from which no session can be taken.
  // A window that opens unexpectedly thus makes the login fail.
  screen = { ask: vi.fn(), bringForward: vi.fn(), close: vi.fn() };
});

afterEach(async () => {
  // The channel goes first: the program ends when its connection closes, while the service and the
  // folder are still there.
  channel.destroy();
  await service.remove();
  rmSync(folder, { recursive: true });
});

/**
 * Each call gives a client of its own, so a test can act at the service behind the program's back,
 * or spy on one without touching the others.
 */
const accounts = () => new AccountService(service.address, () => undefined);

async function startProgram(credentials?: Credentials, parts: Partial<LoginProgramParts> = {}) {
  // The channel may not accept connections yet, so opening is tried until it works.
  const connection = await vi.waitFor(() => CompanionConnection.open(join(folder, 'login.sock')));
  // Each start gets a new `Memory` on the same path, so what a later program knows comes from the
  // file. `parts` is spread last and replaces any of the defaults.
  new LoginProgram({
    connection,
    accounts: accounts(),
    memory: new Memory(memoryPath),
    screen: screen as unknown as SignInScreen,
    credentials,
    log: () => undefined,
    end: ended as () => void,
    ...parts,
  });
}

async function signedInAs(name: string): Promise<Session> {
  return accounts().signIn({ ...lin, account: name });
}

it('signs in without a window, and never again while the session is remembered', async () => {
  await startProgram(lin);
  const first = await conversation.login();
  expect(first).toMatchObject({ rsp: { data: { login_type: 'kesh' } }, proxy: null });
  // The mask strips the file type from the mode and leaves the permissions: the owner alone may
  // read and write.
  expect(statSync(memoryPath).mode & 0o777).toBe(0o600);
  expect(readFileSync(memoryPath, 'utf8')).not.toContain(TEST_PASSWORD);

  await conversation.quit();
  await vi.waitFor(() => expect(ended).toHaveBeenCalled());
  // With the service closed and no credentials given, the second login can succeed only from the
  // remembered session.
  await service.close();
  await startProgram();
  const second = await conversation.login();
  expect(second.rsp.data).toEqual(first.rsp.data);
  expect(screen.ask).not.toHaveBeenCalled();
});

it('explains a refused sign-in without a window, and ends', async () => {
  await startProgram({ ...lin, password: 'something else' });
  // A refusal carries no `mayTryAgain`, so the program ends as soon as the message is sent.
  await expect(conversation.login()).rejects.toEqual({ from: 'login', error: '账号或密码错误' });
  await vi.waitFor(() => expect(ended).toHaveBeenCalled());
});

describe('with the sign-in screen', () => {
  it('hands over what the user signed in with, and keeps it only if they want', async () => {
    const session = await signedInAs('lin');
    screen.ask.mockResolvedValue({ session, staySignedIn: false });
    await startProgram();
    const { rsp } = await conversation.login();
    expect(rsp.data).toMatchObject({ uin: session.uin, st: session.st });
    const memory = new Memory(memoryPath);
    expect(memory.session).toBeUndefined();
    // The account's name is kept even so, without any tickets.
    expect(memory.last).toEqual({ login_type: 'kesh', account: 'lin' });
  });

  it('asks once for what is not to be kept, though the client has to sign in again', async () => {
    screen.ask.mockResolvedValue({ session: await signedInAs('lin'), staySignedIn: false });
    await startProgram();
    const { rsp } = await conversation.login();
    // Nothing was written to the memory, so this answer comes from the session that the running
    // program still holds.
    expect((await conversation.login()).rsp.data).toEqual(rsp.data);
    expect(screen.ask).toHaveBeenCalledOnce();
  });

  it('quits silently when the user closes it', async () => {
    screen.ask.mockRejectedValue(new SignInCancelled());
    await startProgram();
    // A closed window is reported without data, hence no `error` for the client to show.
    await expect(conversation.login()).rejects.toEqual({ from: 'ipc' });
  });

  it('opens, and says why, once the remembered session turns out to have ended', async () => {
    const session = await signedInAs('lin');
    await accounts().signOut(session);
    new Memory(memoryPath).remember(session, true);
    screen.ask.mockRejectedValue(new SignInCancelled());
    await startProgram();
    // This succeeds although the session is over, because remembered tickets are handed out
    // without asking the service. The refresh below is what finds out: its refusal erases the
    // session and leaves its message as the notice for the window.
    await conversation.login();
    await expect(conversation.refresh()).rejects.toBeInstanceOf(SessionRefused);
    await expect(conversation.login()).rejects.toEqual({ from: 'ipc' });
    expect(screen.ask).toHaveBeenCalledExactlyOnceWith('登录已过期，请重新登录');
  });
});

it('signs in, and lets the user out, though the disk is full', async () => {
  mkdirSync(dirname(memoryPath));
  // Every write to `/dev/full` fails with ENOSPC, as on a full disk. The link takes effect only
  // while `Memory` writes to its path with the process id added, so the two names must change
  // together. The folder has to exist before the link.
  symlinkSync('/dev/full', `${memoryPath}.${process.pid}`);
  await startProgram(lin);
  expect((await conversation.login()).rsp.data.login_type).toBe('kesh');
  await conversation.logout();
});

it('gets fresh tickets on request and remembers them', async () => {
  await startProgram(lin);
  const { rsp } = await conversation.login();
  const listener = vi.fn();
  conversation.registerRefreshTokenCallback(listener);
  const { data } = await conversation.refresh();
  expect(data.st).not.toBe(rsp.data.st);
  expect(listener).toHaveBeenCalledOnce();
  // A sign-in with given credentials counts as one to be remembered, so fresh tickets replace the
  // old ones in the file.
  expect(new Memory(memoryPath).session?.st).toBe(data.st);
});

it('forgets the session, here and at the service, when the account is switched', async () => {
  await startProgram(lin);
  await conversation.login();
  // Read before the logout, which erases it. The ticket is needed afterwards to ask the service
  // whether the session is really over.
  const { session } = new Memory(memoryPath);
  await conversation.logout();
  expect(new Memory(memoryPath).session).toBeUndefined();
  await expect(accounts().refresh(session!)).rejects.toThrow('登录已过期');
});

it('ends a session that was left while the service was away as soon as it is back', async () => {
  const away = accounts();
  // Signing in still works; just the sign-out fails. The session then leaves the memory's
  // `session` but stays in `left`.
  vi.spyOn(away, 'signOut').mockRejectedValue(new ServiceUnreachable());
  await startProgram(lin, { accounts: away });
  await conversation.login();
  const { session } = new Memory(memoryPath);
  await conversation.logout();
  await conversation.quit();
  // The next program must not connect before the channel has let go of this one.
  await vi.waitFor(() => expect(channel.isReady_).toBe(false));
  expect(new Memory(memoryPath).session).toBeUndefined();

  // The window stays open forever, so the login below never settles and isn't awaited. The left
  // sessions are signed out at the start of a sign-in, before the window is asked.
  screen.ask.mockReturnValue(new Promise(() => {}));
  await startProgram();
  void conversation.login();
  await vi.waitFor(() => expect(new Memory(memoryPath).left).toEqual([]));
  await expect(accounts().refresh(session!)).rejects.toThrow('登录已过期');
});

it('asks once for another account after a switch, but not when the session had run out', async () => {
  const other = await signedInAs('lin');
  screen.ask.mockResolvedValue({ session: other, staySignedIn: false });
  // Gives the number of times the window was asked since the test began, not for this sign-in
  // alone.
  const signInAnew = async () => {
    await startProgram(lin);
    await conversation.login();
    return screen.ask.mock.calls.length;
  };
  const leave = async () => {
    await conversation.logout();
    await conversation.quit();
    await vi.waitFor(() => expect(channel.isReady_).toBe(false));
  };
  expect(await signInAnew()).toBe(0);
  await leave();
  // The session was alive when the user left it, so the switch is noted and the window comes
  // before the credentials: the count goes from 0 to 1. Taking the note uses it up.
  expect(await signInAnew()).toBe(1);
  // Ended behind the program's back, so the sign-out in `leave` is refused and no switch is noted.
  // The third start uses the credentials again, and the count stays at 1.
  await accounts().signOut(other);
  await leave();
  expect(await signInAnew()).toBe(1);
});

it('signs in with the account of the settings once a service that was away is back', async () => {
  const late = accounts();
  // The first sign-in fails, later ones reach the service. Since the failure is marked
  // `mayTryAgain`, the program stays, and the second login goes over the same connection.
  vi.spyOn(late, 'signIn').mockRejectedValueOnce(new ServiceUnreachable('no network'));
  await startProgram(lin, { accounts: late });
  const failure = { from: 'login', error: 'no network', mayTryAgain: true };
  await expect(conversation.login()).rejects.toEqual(failure);
  expect((await conversation.login()).rsp.data.login_type).toBe('kesh');
});

it('goes on with the sign-in that a login page in the client has taken, whoever it is', async () => {
  const mira = await service.addUser('mira');
  await startProgram(lin);
  await conversation.login();
  // Redirects aren't followed, because the cookie is in the headers of this first answer.
  const answer = await fetch(`${service.address}/cgi-bin/xlogin`, {
    method: 'POST',
    body: new URLSearchParams({ account: 'mira', password: TEST_PASSWORD }),
    redirect: 'manual',
  });
  // The cookie's value is the uin, a dot and the refresh ticket: `7.abc` would give `abc`.
  const [, ticket] = /zyvo_client=\d+\.([\w-]+)/.exec(answer.headers.getSetCookie().join())!;
  const { uin } = mira.tickets;
  expect((await conversation.refresh({ uin, refresh_ticket: ticket })).data.uin).toBe(uin);
  // The refresh was given just a uin and a ticket, so the account's name and login type come from
  // the service's answer. They replace those of lin.
  expect(new Memory(memoryPath).session).toMatchObject({ account: 'mira', login_type: 'kesh' });
});

it('keeps the proxy that the client sets', async () => {
  const proxy = { proxy_type: 'http', url: '10.0.0.1', net_port: 3128, user: 'a', password: 'b' };
  await startProgram(lin);
  await conversation.netProxyChange(proxy as never);
  // The proxy comes in a notification of its own that follows the plain answer.
  expect((await conversation.requestNetProxy()).data).toEqual(proxy);
});

it('ends when the client has gone', async () => {
  await startProgram();
  // Waits until the client's side has the connection, so that `destroy` closes one in use. No
  // request is sent: the closed connection alone has to end the program.
  await vi.waitFor(() => expect(channel.isReady_).toBe(true));
  channel.destroy();
  await vi.waitFor(() => expect(ended).toHaveBeenCalled());
});
