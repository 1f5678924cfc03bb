import { beforeEach, expect, it, vi } from 'vitest';
import { FileClipboard } from './fileClipboard';
import type { SystemClipboard } from './systemClipboard';

/** One clipboard for all programs of a desktop. */
let held: { type: string; content: string; lost: () => void } | undefined;

const system = {
  offer(type: string, content: string, lost: () => void) {
    held = { type, content, lost };
  },
  isOffering: () => held?.type === 'application/x-zyvo-items',
  release: () => (held = undefined),
  types: async () => (held ? [held.type] : []),
  read: async () => held?.content,
} as unknown as SystemClipboard;

beforeEach(() => (held = undefined));

it('brings back cloud items to the client that copied them only', async () => {
  const client = new FileClipboard(system);
  client.copy(5);
  expect(await client.getPasteValue()).toEqual({ type: 'placeHolder', context: 5 });
  expect(await new FileClipboard(system).getPasteValue()).toEqual({ type: 'none' });
});

it('lets cut items go once: after their paste, or when other files take their place', async () => {
  const client = new FileClipboard(system);
  const abandoned = vi.fn();
  client.cut(6, () => {}, abandoned);
  (await client.paste()).done(new Error('The folder is full'));
  expect(await client.getPasteValue()).toEqual({ type: 'cutPlaceHolder', context: 6 });
  (await client.paste()).done();
  expect(await client.getPasteValue()).toEqual({ type: 'none' });

  client.cut(7, () => {}, abandoned);
  held!.lost();
  const content = '# comment\r\nfile:///a%20b\r\nfile://elsewhere/c\r\nhttp://d/\r\n';
  held = { type: 'text/uri-list', content, lost: () => {} };
  expect(abandoned).toHaveBeenCalledOnce();
  expect(await client.getPasteValue()).toEqual({ type: 'file', context: ['/a b'] });
});
