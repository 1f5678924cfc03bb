/*
 * Runs the window tracking against a display started for each test, while plain X11 connections
 * play the browser and other programs. They create windows with raw requests and write the process
 * id, role, type or title by which the browser's windows are told apart. Effects arrive some time
 * after the requests, so the tests poll for them.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startDisplay } from '@tests/e2e/harness/display';
import { words, XConnection } from '@base/x11/connection';
import { NativeWindows } from './nativeWindows';

/**
 * No browser runs: this number is written into the windows as their process id and named as the
 * browser's.
 */
const BROWSER = 4242;
const [CREATE_WINDOW, GET_ATTRIBUTES, MAP_WINDOW, CHANGE_PROPERTY, GET_IMAGE] = [1, 3, 8, 18, 73];
const OVERRIDE_REDIRECT = 1 << 9;
let created = 0;

test("the browser's hints are taken away, and neither its tooltips nor others' hints", async () => {
  const display = await startDisplay();
  const x = (await XConnection.open(display.name))!;
  const native = (await NativeWindows.open(display.name, { name: 'Test', icon: '' }))!;
  onTestFinished(() => [native, x, display].forEach((each) => each.close()));
  native.browserProcess = BROWSER;
  await native.followDisplay(() => {});

  const tooltip = await showUnmanaged(x, BROWSER, 'TOOLTIP');
  const foreign = await showUnmanaged(x, BROWSER + 1, 'NOTIFICATION');
  const hint = await showUnmanaged(x, BROWSER, 'NOTIFICATION');
  // Byte 26 of the answer is the map state, 0 for a window that isn't mapped.
  const isShown = async (id: number) => (await x.ask(GET_ATTRIBUTES, 0, words(id)))![26] !== 0;
  // The hint is shown last. Once it is gone, the reports of the other two have come in before it,
  // so it means something that they are still visible.
  await expect.poll(() => isShown(hint)).toBe(false);
  expect([await isShown(tooltip), await isShown(foreign)]).toEqual([true, true]);
});

test('a window that the browser has not drawn yet has its own color and the name of the program', async () => {
  const display = await startDisplay();
  const x = (await XConnection.open(display.name))!;
  const native = (await NativeWindows.open(display.name, { name: 'Test', icon: '' }))!;
  onTestFinished(() => [native, x, display].forEach((each) => each.close()));
  native.browserProcess = BROWSER;

  // Asked before the window is created, because a window is handed only to a call that is already
  // waiting.
  const coming = native.next();
  const id = await createWindow(x);
  const window = (await coming)!;
  const look = { frame: true, skipTaskbar: false, modal: false, isFixed: false, isShown: true };
  await window.apply({ ...look, background: { r: 0xfa, g: 0xfb, b: 0xfc, a: 1 } });
  window.show();
  const pixel = async () => {
    // Asks for the one pixel at 5, 5. Each packed word holds two numbers, the first in its lower
    // half, and the mask drops the top byte. The pixel follows a header of 32 bytes, hence the 36.
    const image = await x.ask(GET_IMAGE, 2, words(id, (5 << 16) | 5, (1 << 16) | 1, 0xffffff));
    return image && image.length >= 36 && image.readUInt32LE(32).toString(16);
  };
  await expect.poll(pixel).toBe('fafbfc');
  // The window was created with an address as its title, which has to give way to the program's
  // name.
  expect((await x.read(id, await x.atom('_NET_WM_NAME')))?.toString()).toBe('Test');
});

test('the window manager never learns of an awaited window, however late its properties are read', async () => {
  const display = await startDisplay();
  const x = (await XConnection.open(display.name))!;
  const others = (await XConnection.open(display.name))!;
  const native = (await NativeWindows.open(display.name, { name: 'Test', icon: '' }))!;
  onTestFinished(() => [native, x, others, display].forEach((each) => each.close()));
  native.browserProcess = BROWSER;
  // One window of the browser has to be known first: later ones are recognised by the part of the
  // id that they share with it.
  const first = native.next();
  await createWindow(x);
  await first;

  // From here on no property read ever finishes, so only a decision made from the id alone can
  // pass.
  const read = vi.spyOn(XConnection.prototype, 'read').mockReturnValue(new Promise(() => {}));
  onTestFinished(() => read.mockRestore());
  void native.next();
  const isUnmanaged = async (at: XConnection, id: number) =>
    (await at.ask(GET_ATTRIBUTES, 0, words(id)))![27] !== 0;
  // The foreign window comes first, so its creation has been reported by the time the awaited one
  // is seen to be unmanaged.
  const [foreign, awaited] = [await createWindow(others), await createWindow(x)];
  await expect.poll(() => isUnmanaged(x, awaited)).toBe(true);
  expect(await isUnmanaged(others, foreign)).toBe(false);
});

/** As the browser makes its own. */
async function createWindow(x: XConnection): Promise<number> {
  // The server gives each connection its own range of ids; the counter keeps those within it from
  // repeating.
  const id = x.screen.firstId + ++created;
  x.send(CREATE_WINDOW, 0, words(id, x.screen.root, 0, (50 << 16) | 200, 0, 0, 0));
  const [role, owner, name, text, cardinal] = await Promise.all(
    ['WM_WINDOW_ROLE', '_NET_WM_PID', '_NET_WM_NAME', 'UTF8_STRING', 'CARDINAL'].map((atom) =>
      x.atom(atom),
    ),
  );
  const write = (property: number, value: string) => {
    const head = words(id, property, text!, 8, value.length);
    // Property data is filled up to a multiple of four bytes: the 3 letters of "app" get 1 more,
    // and 8 would get none.
    const padding = Buffer.alloc(-value.length & 3);
    x.send(CHANGE_PROPERTY, 0, Buffer.concat([head, Buffer.from(value), padding]));
  };
  write(name!, 'app.drive.localhost_/');
  write(role!, 'app');
  // The process id comes last. A window without one isn't judged yet, so title and role are in
  // place when it is.
  x.send(CHANGE_PROPERTY, 0, words(id, owner!, cardinal!, 32, 1, BROWSER));
  return id;
}

/**
 * Makes a window that bypasses the window manager, as tooltips and notifications do.
 */
async function showUnmanaged(x: XConnection, owner: number, type: string): Promise<number> {
  const id = x.screen.firstId + ++created;
  const size = (50 << 16) | 200;
  x.send(CREATE_WINDOW, 0, words(id, x.screen.root, 0, size, 0, 0, OVERRIDE_REDIRECT, 1));
  const set = async (name: string, kind: string, value: number) =>
    x.send(CHANGE_PROPERTY, 0, words(id, await x.atom(name), await x.atom(kind), 32, 1, value));
  // Owner and type have to be set before the window is mapped, since the report of the mapping is
  // what makes both be read.
  await set('_NET_WM_PID', 'CARDINAL', owner);
  await set('_NET_WM_WINDOW_TYPE', 'ATOM', await x.atom(`_NET_WM_WINDOW_TYPE_${type}`));
  x.send(MAP_WINDOW, 0, words(id));
  return id;
}
