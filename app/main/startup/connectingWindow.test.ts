/*
 * Checks when the connecting window appears, goes away and ends the client, against a fake shell
 * that keeps the windows it opened. Timeouts are the only part of the clock that is faked, so the
 * tests move it forward with advanceTimersByTimeAsync, which also lets pending promises settle.
 * Looks come 500 ms apart, so a wait of 2000 ms spans several of them.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { FakeShell } from '../testing/fakeShell';
import { ConnectingWindow } from './connectingWindow';

let desktop: FakeShell;
let quit: ReturnType<typeof vi.fn<() => void>>;
let openProxy: ReturnType<typeof vi.fn<() => void>>;
let connecting: ConnectingWindow;
/**
 * Destroyed windows stay in the list, so its length alone would not tell.
 */
const isOpen = () => desktop.opened.some((window) => !window.isDestroyed);

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  desktop = new FakeShell();
  quit = vi.fn<() => void>();
  openProxy = vi.fn<() => void>();
  connecting = new ConnectingWindow(desktop.shell, { quit, openProxy, openOwnDrive: () => {} });
});
afterEach(() => vi.useRealTimers());

it('says that the client is connecting, until it gives way to another window', async () => {
  let finish = (): void => {};
  const work = connecting.during(new Promise<void>((resolve) => (finish = resolve)));
  expect(isOpen()).toBe(false);
  await vi.advanceTimersByTimeAsync(2000);
  expect(isOpen()).toBe(true);
  finish();
  await work;
  expect(isOpen()).toBe(true);
  connecting.close();
  expect(isOpen()).toBe(false);
  expect(quit).not.toHaveBeenCalled();
});

it('leaves the first window of the browser to a client that has signed in by then', async () => {
  let ready = (): void => {};
  desktop.application.browserStart = new Promise((resolve) => (ready = resolve));
  let finish = (): void => {};
  const work = connecting.during(new Promise<void>((resolve) => (finish = resolve)));
  await vi.advanceTimersByTimeAsync(2000);
  ready();
  // 100 ms after the platform is ready is short of the 500 ms before the first look, so finishing
  // now clears the timer.
  await vi.advanceTimersByTimeAsync(100);
  finish();
  await work;
  // Waiting on shows that no timer was left to open a window late.
  await vi.advanceTimersByTimeAsync(2000);
  expect(desktop.opened).toEqual([]);
});

it('keeps away while the user signs in, and takes its closing for a quit', async () => {
  const forever = new Promise<void>(() => {});
  let screen: 'none' | 'coming' | 'shown' = 'coming';
  void connecting.during(forever, async () => screen);
  await vi.advanceTimersByTimeAsync(2000);
  expect(isOpen()).toBe(false);
  screen = 'none';
  await vi.advanceTimersByTimeAsync(2000);
  expect(isOpen()).toBe(true);
  // A window that is merely coming opens nothing, but doesn't hide one already open either.
  screen = 'coming';
  await vi.advanceTimersByTimeAsync(2000);
  expect(isOpen()).toBe(true);
  screen = 'shown';
  await vi.advanceTimersByTimeAsync(2000);
  expect(isOpen()).toBe(false);

  // Giving way to another window is not an end: the same object can show a new window later.
  void connecting.during(forever);
  await vi.advanceTimersByTimeAsync(2000);
  const window = desktop.opened.at(-1)!;
  window.openHandler('', 'proxy');
  expect(openProxy).toHaveBeenCalledOnce();
  expect(isOpen()).toBe(true);
  // This closes the window, and its closed event then calls quit, hence exactly once.
  window.openHandler('', 'quit');
  expect(quit).toHaveBeenCalledOnce();
});
