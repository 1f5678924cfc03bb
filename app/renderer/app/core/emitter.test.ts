import { expect, it, vi } from 'vitest';
import { Emitter } from './emitter';

it('calls the listeners in order, the others too when one throws', () => {
  const report = vi.fn();
  const calls: string[] = [];
  const bus = new Emitter(report);
  const removed = () => calls.push('removed');
  bus
    .once('event', (value: string) => calls.push(`first ${value}`))
    .on('event', () => {
      throw new Error('second');
    })
    .on('event', removed)
    .off('event', removed)
    .on('event', (value: string) => calls.push(`last ${value}`));
  expect(bus.emit('event', '1').emit('event', '2')).toBe(bus);
  expect(calls).toEqual(['first 1', 'last 1', 'last 2']);
  expect(report).toHaveBeenCalledTimes(2);
});

it('holds what was sent before anyone listened, once', () => {
  const bus = new Emitter().hold('early', 'never');
  bus.emit('early', 1).emit('early', 2).emit('never', 3).emit('other', 4).release('never');
  const listener = vi.fn();
  for (const event of ['early', 'early', 'never', 'other']) bus.on(event, listener);
  expect(listener.mock.calls).toEqual([[1], [2]]);
});
