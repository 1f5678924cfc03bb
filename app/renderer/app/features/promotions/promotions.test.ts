// @vitest-environment happy-dom
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { createApp } from 'vue';
import type { WebRequest } from '@bridge';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { inServiceScheme } from './addresses';
import { adModule } from './adModule';
import { usePromotionCard } from './promotionCard';

const HOUR = 60 * 60 * 1000;
// Registered once for the file, so the module's state carries over from one case to the next.
store.registerModule('ad', adModule);
afterEach(() => void vi.useRealTimers());

// Plain http is lifted beside an https service, but https isn't lowered beside an http one. A
// script address comes out empty.
it.each([
  ['https', 'http://news.test/a', 'https://news.test/a'],
  ['https', '//news.test/a', 'https://news.test/a'],
  ['http', '//news.test/a', 'http://news.test/a'],
  ['http', 'https://news.test/a', 'https://news.test/a'],
  ['https', 'javascript:alert(1)', ''],
])('beside an %s service, %s opens as "%s"', (scheme, address, opened) => {
  startTestWindow({ 'env.serviceAddress': `${scheme}://zyvo.test` });
  expect(inServiceScheme(address)).toBe(opened);
});

// The first two rows lie on either side of the six-hour floor. 1000 hours are 3.6 billion
// milliseconds, above the timer limit of about 2.1 billion, so that wait runs in two parts.
it.each([
  { hours: 5.9, queries: 1 },
  { hours: 6, queries: 2 },
  { hours: 1000, queries: 2 },
])(
  'asked to come back in $hours hours, makes $queries queries by then',
  async ({ hours, queries }) => {
    // Comes before mounting, so that the first timer and `Date.now()` run on the fake clock.
    vi.useFakeTimers();
    const sent: WebRequest[] = [];
    const onClicks: (() => void)[] = [];
    startTestWindow({
      promlyData: {},
      'ui.promly': () => ({ on: (_event: string, onClick: () => void) => onClicks.push(onClick) }),
      'remoteRequire.net.request': (request: WebRequest) => {
        sent.push(request);
        const position = {
          lst: [{ argList: { pic: '//news.test/p.png' } }],
          next_query_ts: Date.now() + hours * HOUR,
        };
        return Promise.resolve({ body: JSON.stringify({ code: 0, mapAds: { 409: position } }) });
      },
    });
    const count = (sign: string) => sent.filter(({ body }) => body!.includes(sign)).length;
    const app = createApp({ setup: usePromotionCard, render: () => null }).use(store);
    app.mount(document.createElement('div'));
    onTestFinished(() => app.unmount());

    // The first query goes out after 10 seconds and a second is due `hours` after it, so a
    // millisecond earlier there is still one.
    await vi.advanceTimersByTimeAsync(10_000 + hours * HOUR - 1);
    expect(count('lstPos')).toBe(1);
    await vi.advanceTimersByTimeAsync(1);
    // Calls the handlers of all openings. Just the newest may report, hence one click even after
    // two exposures.
    for (const onClick of onClicks) onClick();
    expect([count('lstPos'), count('"action_id":101'), count('"action_id":102')]).toEqual([
      queries,
      queries,
      1,
    ]);
  },
);
