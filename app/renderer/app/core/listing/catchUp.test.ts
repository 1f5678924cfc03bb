// @vitest-environment happy-dom
import { expect, it, onTestFinished, vi } from 'vitest';
import { FileNode } from '@shared/model/fileNode';
import { startTestWindow } from '../testWindow';
import { catchUp, learnMark } from './catchUp';
import { Listing } from './listing';

it('lists anew what may have changed since, and nothing else', async () => {
  let mark: string | undefined = 'a';
  let listed = 0;
  let isLost = false;
  // The answer is worked out at each question, so changing `mark` later changes what the service
  // says, and undefined turns the question away.
  startTestWindow({
    'relq.invoke': () =>
      mark ? Promise.resolve({ space_mark: mark }) : Promise.reject(new Error('away')),
  });
  const folder = new FileNode({ dir_key: 'top', dir_name: 'top' });
  const listing = new Listing<FileNode, FileNode>({
    request() {
      listed += 1;
      return isLost
        ? Promise.reject({ ret: -101 })
        : Promise.resolve({ nodes: [], finished: true });
    },
    failed: () => {},
  });
  const comeBack = async () => {
    const before = listed;
    // A mark counts as news only if it became known strictly after the listing began, so the clock
    // has to move between the two.
    await new Promise((resolve) => setTimeout(resolve, 2));
    // Both calls share one question. The first to go on begins a load, and the other then finds
    // the list loading and leaves it alone, so a change costs one listing.
    await Promise.all([catchUp(listing, folder, 'top'), catchUp(listing, folder, 'top')]);
    return listed - before;
  };

  learnMark('top', 'a');
  await listing.load(folder);
  expect(await comeBack()).toBe(0);
  mark = 'b';
  expect(await comeBack()).toBe(1);
  expect(await comeBack()).toBe(0);
  mark = undefined;
  expect(await comeBack()).toBe(0);
  // Learned for another list: this one may still lack the change.
  learnMark('top', 'c');
  mark = 'c';
  expect(await comeBack()).toBe(1);
  // What is shown is still the list from before the change.
  mark = 'd';
  isLost = true;
  expect(await comeBack()).toBe(1);
  isLost = false;
  // Mark d has been known since the visit before, but that listing failed, so the change is still
  // due.
  expect(await comeBack()).toBe(1);
  expect(await comeBack()).toBe(0);
});

it('lists once more what was on its way while something changed', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  startTestWindow({ 'relq.invoke': () => Promise.resolve({ space_mark: 'new' }) });
  const folder = new FileNode({ dir_key: 'slow', dir_name: 'slow' });
  const answers: (() => void)[] = [];
  const listing = new Listing<FileNode, FileNode>({
    request: () =>
      new Promise((resolve) => answers.push(() => resolve({ nodes: [], finished: true }))),
    failed: () => {},
  });
  void catchUp(listing, folder, 'slow');
  // The page itself may have begun, too.
  expect(await catchUp(listing, folder, 'slow')).toBe(false);
  // Beyond the 200 ms of one visit, the awaited page may lack a change, so the next call waits for
  // it and then asks for the mark.
  vi.advanceTimersByTime(1000);
  const caughtUp = catchUp(listing, folder, 'slow');
  answers[0]!();
  // Throws, and is tried again, until the second request exists.
  await vi.waitFor(() => answers[1]!());
  expect(await caughtUp).toBe(true);
  expect(answers).toHaveLength(2);
});
