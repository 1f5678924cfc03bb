// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { placeIn, startTestWindow } from '@core/testWindow';
import '@features/inbox';
import { storage } from '@shared/base/storage';
import { FileNode } from '@shared/model/fileNode';
import { choose } from '@shared/requests/choose';
import { inbox } from './inbox';

it('asks for the deadline once an earlier choice of it has arrived', async () => {
  const sent: string[] = [];
  startTestWindow({
    'relq.invoke': async ({ name }: { name: string }) => {
      // Each request's name is kept, so the list shows whether `inbox` has got as far as asking
      // the service.
      sent.push(name);
      return { inbox_key: 'key' };
    },
  });
  // Skips the welcome dialog, which would otherwise wait for an answer and hold `inbox` before the
  // part under test.
  storage.set('isNewUser', 'no');
  let arrive = () => {};
  // The choice stays under way until `arrive` is called, as nothing else resolves its promise.
  const send = () => new Promise<void>((resolve) => (arrive = resolve));
  void choose({ of: 'key', from: 1, to: 2, show: () => {}, send });
  await flushPromises();
  void inbox(new FileNode({ dir_key: 'folder', dir_name: 'letters' }), placeIn('disk'));
  await flushPromises();
  expect(sent).toEqual([]);
  arrive();
  await expect.poll(() => sent).toHaveLength(1);
});
