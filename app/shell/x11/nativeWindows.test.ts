import { expect, onTestFinished, test } from 'vitest';
import { startDisplay } from '@tests/e2e/harness/display';
import { words, XConnection } from '@base/x11/connection';
import { NativeWindows } from './nativeWindows';

const BROWSER = 4242;
const [CREATE_WINDOW, GET_ATTRIBUTES, MAP_WINDOW, CHANGE_PROPERTY] = [1, 3, 8, 18];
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
  const isShown = async (id: number) => (await x.ask(GET_ATTRIBUTES, 0, words(id)))![26] !== 0;
  await expect.poll(() => isShown(hint)).toBe(false);
  expect([await isShown(tooltip), await isShown(foreign)]).toEqual([true, true]);
});

async function showUnmanaged(x: XConnection, owner: number, type: string): Promise<number> {
  const id = x.screen.firstId + ++created;
  const size = (50 << 16) | 200;
  x.send(CREATE_WINDOW, 0, words(id, x.screen.root, 0, size, 0, 0, OVERRIDE_REDIRECT, 1));
  const set = async (name: string, kind: string, value: number) =>
    x.send(CHANGE_PROPERTY, 0, words(id, await x.atom(name), await x.atom(kind), 32, 1, value));
  await set('_NET_WM_PID', 'CARDINAL', owner);
  await set('_NET_WM_WINDOW_TYPE', 'ATOM', await x.atom(`_NET_WM_WINDOW_TYPE_${type}`));
  x.send(MAP_WINDOW, 0, words(id));
  return id;
}
