import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SdkReadbale } from './sdkReadbale';

const failure = { ret: 5, msg: 'lost' };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function readbaleWith(...values: number[]) {
  const result = new SdkReadbale<number>();
  for (const value of values) result.setValue(value);
  return result;
}

it.each([
  { waiting: [1], atOnce: [] },
  { waiting: [1, 2], atOnce: [1] },
  { waiting: [1, 2, 3], atOnce: [] },
  { waiting: [1, 2, 3, 4, 5], atOnce: [] },
])('delivers $waiting in their order, $atOnce during the call', ({ waiting, atOnce }) => {
  const received: number[] = [];
  const result = readbaleWith(...waiting).then((value) => received.push(value));
  expect(received).toEqual(atOnce);
  result.setValue(9);
  vi.runAllTimers();
  expect(received).toEqual([...waiting, 9]);
});

it('holds an early error for the first listener, behind the values before it', () => {
  const events: unknown[] = [];
  const result = readbaleWith(1);
  result.error(failure);
  result.then((value) => events.push(value));
  vi.runAllTimers();
  result.then(
    () => events.push('taken twice'),
    (error) => events.push(error),
  );
  result.setValue(2);
  result.error(failure);
  vi.runAllTimers();
  expect(events).toEqual([1, failure, 2, failure]);
});
