import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createShell, shareLive, type Shell, type ShellWindow } from './index';

class Counter {
  count = 0;
  readonly secret_ = 'hidden';
  private readonly listeners = new Set<(count: number) => void>();

  add(amount: number): number {
    this.count += amount;
    for (const listener of this.listeners) listener(this.count);
    return this.count;
  }

  later(value: unknown): Promise<unknown> {
    return Promise.resolve(value);
  }

  fail(): never {
    throw Object.assign(new Error('no such thing'), { ret: 7 });
  }

  on(listener: (count: number) => void): void {
    this.listeners.add(listener);
  }

  off(listener: (count: number) => void): boolean {
    return this.listeners.delete(listener);
  }

  self(): this {
    return this;
  }
}

const pagesFolder = fileURLToPath(new URL('test/pages', import.meta.url));
const counter = new Counter();
const shared = shareLive({ picture: '' });
let dataFolder: string;
let shell: Shell;
let window: ShellWindow;

beforeAll(async () => {
  delete process.env.DISPLAY;
  dataFolder = mkdtempSync(join(tmpdir(), 'shell-'));
  shell = createShell({
    name: 'Test',
    version: '1.0.0',
    dataFolder,
    pagesFolder,
    origin: 'http://app.test.localhost',
  });
  shell.remote.publish('counter', () => counter);
  shell.remote.publish('shared', () => shared);
  shell.application.on('window-all-closed', () => {});
  await shell.application.whenReady();
  window = shell.createWindow({ name: 'main', preload: 'window.early = 1', remote: true });
  await window.loadPage('plain/index.html');
});

afterAll(async () => {
  const exit = vi.spyOn(process, 'exit').mockImplementation((() => {}) as never);
  shell.application.exit();
  await vi.waitFor(() => expect(exit).toHaveBeenCalled(), 10_000);
  rmSync(dataFolder, { recursive: true, force: true, maxRetries: 10 });
});

test('a page has the preload script, a secure context and its own files', async () => {
  expect(await window.evaluate('[early, isSecureContext, document.title]')).toEqual([
    1,
    true,
    'Plain page',
  ]);
});

test('messages go both ways and questions are answered at once', async () => {
  const received: unknown[] = [];
  shell.messages.on('greet', (sender, ...args) => received.push(sender.window.name, ...args));
  shell.messages.answer('sum', () => undefined);
  shell.messages.answer('sum', (_sender, a, b) => Number(a) + Number(b));
  await window.evaluate(`desktop.on('reply', (event, ...args) => { window.reply = args });
    desktop.send('greet', 'hello', { list: [1, null] })`);
  await vi.waitFor(() => expect(received).toEqual(['main', 'hello', { list: [1, null] }]));
  window.send('reply', '你好', { $: 1 });
  await vi.waitFor(async () => expect(await window.evaluate('reply')).toEqual(['你好', { $: 1 }]));
  expect(await window.evaluate(`desktop.sendSync('sum', 2, 3)`)).toBe(5);
});

test('remote objects are live, keep their identity and call back', async () => {
  const result = await window.evaluate(`(async () => {
    const counter = desktop.remote.get('counter');
    const seen = [];
    const listener = (count) => seen.push(count);
    counter.on(listener);
    const added = [counter.add(2), counter.add(3), counter.count];
    counter.count = 10;
    const removed = [counter.off(listener), counter.off(listener)];
    counter.add(1);
    const copy = await counter.later({ list: [1, { $: 2 }], when: new Date(5), none: undefined });
    await new Promise((resolve) => setTimeout(resolve, 50));
    let failure;
    try { counter.fail() } catch (error) { failure = [error.message, error.ret] }
    return { added, removed, seen, failure, copy: [copy.list, copy.when.getTime(), 'none' in copy],
      same: counter.self() === counter, hidden: [counter.secret_, counter.constructor === Object] };
  })()`);
  expect(result).toEqual({
    added: [2, 5, 5],
    removed: [true, false],
    seen: [2, 5],
    failure: ['no such thing', 7],
    copy: [[1, { $: 2 }], 5, true],
    same: true,
    hidden: [null, true],
  });
  expect(counter.count).toBe(11);
});

test('a live record is shared, not copied', async () => {
  await window.evaluate(`desktop.remote.get('shared').picture = 'a.png'`);
  expect(shared.picture).toBe('a.png');
});
