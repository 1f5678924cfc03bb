/*
 * Shows with real garbage collection that a remote function or object stays referenced while a
 * page holds merely its `post` or one of its methods, and is released once nothing of it is left.
 */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, it, vi } from 'vitest';
import type { Wire } from '../remote/wire';
import { createRemote, type RemoteFunction } from './remoteObjects';

it('keeps what the main process shares while anything of it can still be called', async () => {
  // A context made after this flag is set has `gc` as a global, hence the new one below.
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc') as () => void;
  const [post, release] = [vi.fn(), vi.fn()];
  const { open } = createRemote(() => ({}), post, release);
  const share = (tag: object) => open({ value: tag as Wire }) as Record<string, RemoteFunction>;
  const functionPost = share({ $: 'function', id: 1 }).post!;
  const method = share({ $: 'object', id: 2, methods: ['greet'] }).greet!;
  share({ $: 'function', id: 3 });

  await vi.waitFor(() => {
    collect();
    expect(release).toHaveBeenCalled();
  });
  // One call with one list of one pair: id 3, received once.
  expect(release.mock.calls).toEqual([[[[3, 1]]]]);
  void functionPost('a');
  void method.post('b');
  expect(post.mock.calls.map(([, call]) => call as unknown)).toEqual([
    { kind: 'apply', id: 1, args: ['a'] },
    { kind: 'call', id: 2, member: 'greet', args: ['b'] },
  ]);
});
