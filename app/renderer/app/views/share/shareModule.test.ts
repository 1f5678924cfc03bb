// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { shareModule } from './shareModule';

it('lists the links anew without taking the user back to the first page', async () => {
  const all = Array.from({ length: 70 }, (_, id) => ({ share_key: `s${id}` }));
  startTestWindow({
    'sdk.disk.fetchShareLinkList': ({ offset, size }: { offset: number; size: number }) => {
      const item = all.slice(offset, offset + size);
      return Promise.resolve({ item, total: all.length, done: offset + size >= all.length });
    },
  });
  store.registerModule('share', shareModule);
  await store.dispatch('share/loadShares');
  await store.dispatch('share/loadMoreShares');
  const { links } = store.state.share!;
  const shown = links.getKidNodes().length;
  await store.dispatch('share/loadShares');
  expect(links.getKidNodes()).toHaveLength(shown);
  await store.dispatch('share/loadMoreShares');
  expect(links.getKidNodes().length).toBeGreaterThan(shown);
});
