// @vitest-environment happy-dom
import { expect, it, onTestFinished, vi } from 'vitest';
import { dropKeysUntilPause } from './dropKeys';

// Each dropped key starts the pause of 500 ms anew: Enter at 800 ms is only 400 after Delete and
// is dropped, while ArrowDown comes 600 after Enter and is heard.
it('drops keys as long as the user types on', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const heard: string[] = [];
  document.addEventListener('keydown', ({ key }) => heard.push(key));
  const press = (key: string, after: number) => {
    vi.advanceTimersByTime(after);
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  };
  dropKeysUntilPause();
  press('Delete', 400);
  press('Enter', 400);
  press('ArrowDown', 600);
  press('Enter', 10);
  expect(heard).toEqual(['ArrowDown', 'Enter']);
});
