// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import { VisitorList } from './visitorList';

// The mocked service cuts its page out of the list as it stands at each request, so entries put in
// front shift everything behind them.
it('names each visit once, although others come while the list is read', async () => {
  const PAGE = 3;
  const visits = [5, 4, 3, 2, 1].map((op_time) => ({ nickname: 'li', op_time }));
  startTestWindow({
    'relq.invoke': async ({ data: { offset = 0 } }: { data: { offset?: number } }) => ({
      view_user_list: visits.slice(offset, offset + PAGE),
      finish_flag: offset + PAGE >= visits.length,
    }),
  });
  const list = new VisitorList(9, 'key', 1);
  await list.loadMore();
  // More than fill a page.
  visits.unshift(...[9, 8, 7, 6].map((op_time) => ({ nickname: 'li', op_time })));
  // Offset 3 now yields 6, 5, 4, of which nothing is added; offset 6 yields 3, 2, 1, of which 2
  // and 1 are. A page may thus add nothing before the end.
  while (!list.loadDone) await list.loadMore();
  expect(list.visitors.map(({ op_time }) => op_time)).toEqual([5, 4, 3, 2, 1]);
});
