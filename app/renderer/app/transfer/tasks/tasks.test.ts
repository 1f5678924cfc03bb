/*
 * Drives files, folders and queues of tasks through their states on a fake clock. `File` gets on
 * only by inputs that a test gives, `workingFile` adds timers that give them, and `Folder` takes
 * its listing from the test and records how it ended. A test builds a tree, hands its top to a
 * queue and lets time go on with `pass`, then compares states as one string. Inputs are applied in
 * later microtasks and admissions come from timers, so an expectation holds only after an awaited
 * `pass`.
 */
import { walkAtRandom } from '@tests/randomWalks';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { stateOf } from '../records/commonFields';
import { FILE_GRAPH, FolderTask, zvTask, zvTaskQueue, type TaskState } from './index';

/** A file that gets on only when the test says so. */
class File extends zvTask {
  /**
   * Runs before the task reports the new state. A promise holds the transition back, and one that
   * rejects fails the task.
   */
  hook: (state: TaskState) => void | Promise<void> = () => undefined;

  constructor(state?: TaskState) {
    super(FILE_GRAPH, { name: 'a', size: 10, type: 'file', bizType: 'upload', state });
  }

  progress(processed: number, speed: number): void {
    this.followEngine_({ processed, speed });
  }

  /**
   * The ten bytes count as arrived before the input is queued, so a file that ends without any
   * progress still adds to the speed.
   */
  override complete(): void {
    this.arrive_(10);
    super.complete();
  }

  protected enterState(state: TaskState) {
    return this.hook(state);
  }
}

class Folder extends FolderTask {
  /**
   * One entry for each end, true when it was whole. An empty array tells that the folder has never
   * ended.
   */
  readonly ends: boolean[] = [];

  constructor(
    readonly prepare_: () => Promise<zvTask[]>,
    state?: TaskState,
  ) {
    super({ name: 'folder', bizType: 'download', state });
  }

  protected handleDone_(isWhole: boolean): void {
    this.ends.push(isWhole);
  }
}

/**
 * Even with no time it runs the microtasks and the timers that are due, among them the queue's
 * first admission.
 */
const pass = (time = 0) => vi.advanceTimersByTimeAsync(time);
/**
 * Bound to the fake clock: it resolves only while a `pass` moves time on.
 */
const after = (time: number) => new Promise<void>((resolve) => setTimeout(resolve, time));
const states = (tasks: zvTask[]) => tasks.map((task) => task.getState()).join(' ');
const files = (count: number) => Array.from({ length: count }, () => new File());

/**
 * Admission waits for a timer, so a test can still set hooks and listeners after this returns.
 */
function queueOf(tasks: zvTask[]): zvTaskQueue {
  const queue = new zvTaskQueue();
  for (const task of tasks) queue.addTask(task);
  return queue;
}

/** A file that takes 100 ms for each step, and fails its transfer so many times. */
function workingFile(failures = 0): File {
  const file = new File();
  let timer: ReturnType<typeof setTimeout>;
  file.hook = (state) => {
    // Every new state drops the step under way; otherwise a paused file would get the answer of a
    // step that it has left.
    clearTimeout(timer);
    if (state !== 'readying' && state !== 'process') return;
    // The count goes down only on entering `process`. With `failures` at 1 the first transfer
    // fails and the second succeeds; a transfer that is paused has used up its failure too.
    const fails = state === 'process' && failures-- > 0;
    timer = setTimeout(() => (fails ? file.reject() : file.resolve()), 100);
  };
  return file;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => vi.useRealTimers());

it('applies inputs in order, behind a hook that takes its time', async () => {
  const file = new File();
  const seen: string[] = [];
  file.hook = (state) => (state === 'readying' ? after(50) : undefined);
  file.$on('statechange', (state) => seen.push(state));
  file.start();
  file.pause();
  file.stop();
  // Ignored, since `stop` accepts no input at all.
  file.resolve();
  await pass(49);
  expect(file.getState()).toBe('wait');
  await pass(1);
  expect(seen).toEqual(['readying', 'pause', 'stop']);
});

it('fails a task whose hook rejects, and goes on with its inputs', async () => {
  const file = new File();
  const seen: string[] = [];
  file.hook = (state) => (state === 'wait' ? undefined : Promise.reject(new Error('no disk')));
  file.$on('statechange', (state) => seen.push(state));
  file.start();
  file.restart();
  file.stop();
  await pass();
  // The hook of `stop` rejects as well, but a task that is told to stop ends there even so; any
  // other failed hook leads to `error`.
  expect(seen).toEqual(['error', 'wait', 'stop']);
  expect(file.getErrorInfo()).toEqual({ ret: -1, msg: 'no disk' });
});

it('judges a pause of all only when each has come to it', async () => {
  const tasks = files(2);
  const queue = queueOf(tasks);
  await pass(600);
  // Longer than the 200 ms that a pause of all takes at least, so the judgement has to wait for
  // this task and not for the timer.
  tasks[0]!.hook = () => after(700);
  const judged: string[] = [];
  queue.$on('statechange', (state) => judged.push(state));
  queue.pauseTasks();
  await pass(2000);
  expect([judged, states(tasks)]).toEqual([['pause'], 'pause pause']);
});

it('admits four, runs two after half a second of quiet, and refills an ended place at once', async () => {
  const tasks = files(7);
  const queue = queueOf(tasks);
  await pass();
  expect(states(tasks)).toBe('readying readying readying readying wait wait wait');
  // A prepared file keeps its place among the four. At 500 ms two of them move on to their
  // transfer, which frees two places for the fifth and sixth file; the seventh waits.
  for (const task of tasks.slice(0, 3)) task.resolve();
  await pass(499);
  expect(queue.getProcessingCount()).toBe(0);
  await pass(1);
  expect(states(tasks)).toBe('process process readydone readying readying readying wait');
  // An end isn't subject to the quiet: the third file runs and the seventh is admitted without any
  // time passing.
  tasks[0]!.resolve();
  await pass();
  expect(states(tasks)).toBe('done process process readying readying readying readying');
});

it('has small files of a deep tree arrive while the folders above them wait for their turn', async () => {
  const small: File[] = [];
  const smallFile = () => {
    const file = new File();
    // `complete` leads from `readying` straight to `done`, so these files never need a place for a
    // transfer.
    file.hook = (state) => void (state === 'readying' && setTimeout(() => file.complete(), 1));
    small.push(file);
    return file;
  };
  const folder = (depth: number): Folder =>
    new Folder(() => {
      const make: () => zvTask = depth > 0 ? () => folder(depth - 1) : smallFile;
      return Promise.resolve(Array.from({ length: 4 }, make));
    });
  queueOf([folder(3)]);
  // Less than the quiet after which a prepared folder has its turn.
  await pass(400);
  // Four folders in each of three levels, then four files in each of the lowest: 4 × 4 × 4 × 4 =
  // 256.
  expect(small).toHaveLength(256);
  expect(small.every((file) => file.isDone())).toBe(true);
});

it('prepares what a folder holds before its turn: small files arrive, large ones wait for it', async () => {
  const small = new File();
  // Given inside the hook, while the file still reports `wait`. It queues up behind the current
  // input and so meets `readying`.
  small.hook = (state) => void (state === 'readying' && small.complete());
  const large = workingFile();
  const folders = [small, large].map((file) => new Folder(() => Promise.resolve([file])));
  // Once resolved these two never end, so they hold both places for a transfer until the pause.
  const running = files(2);
  const queue = queueOf([...running, ...folders]);
  await pass();
  for (const file of running) file.resolve();
  await pass(2000);
  expect([states(folders), large.getState()]).toEqual(['done readydone', 'readydone']);
  queue.pause();
  await pass();
  // Only the file is taken up. Its folder has to follow, which `PARENT_GRAPH` allows by `run` from
  // `pause`.
  large.changeState('wait');
  await pass(2000);
  expect([states(folders), large.getState()]).toEqual(['done done', 'done']);
});

it('runs no more folders at once after pauses, though all hold prepared files', async () => {
  const prepared = () => {
    const file = new File();
    // Does nothing on `process`, so no transfer ends and the two running folders keep their
    // places.
    file.hook = (state) => void (state === 'readying' && file.resolve());
    return file;
  };
  const folders = Array.from({ length: 20 }, () => new Folder(() => Promise.resolve([prepared()])));
  const queue = queueOf(folders);
  for (let round = 0; round < 3; round++) {
    await pass(3000);
    expect(queue.getProcessingCount()).toBe(2);
    queue.pause();
    await pass(3000);
    queue.restart();
  }
});

it('keeps paused what was paused in the moment in which a place came free', async () => {
  const tasks = files(6);
  const queue = queueOf(tasks);
  await pass();
  // The end and the pause are given in the same turn. A refill of the free place must not start
  // one of the two waiting files once it is paused.
  tasks[0]!.complete();
  queue.pause();
  await pass(1000);
  expect(states(tasks)).toBe('done pause pause pause pause pause');
  expect(queue.getState()).toBe('pause');
});

it('resumes with a folder what was paused in it while it waited for its turn', async () => {
  const children = Array.from({ length: 8 }, () => workingFile());
  const folders = children.map((child) => new Folder(() => Promise.resolve([child])));
  // Together these are more than may begin before their turn.
  for (const half of [folders.slice(0, 4), folders.slice(4)]) queueOf(half);
  await pass(100);
  for (const task of [...children, ...folders]) task.changeState('pause');
  await pass(1000);
  // The folders alone are resumed; each child was paused by itself and has to come along.
  for (const folder of folders) folder.changeState('wait');
  await pass(20_000);
  expect([...folders, ...children].filter((task) => !task.isDone())).toEqual([]);
});

it('starts all without passing the limit, the resumed behind the waiting', async () => {
  const tasks = [new File('pause'), new File('error'), ...files(5)];
  const queue = queueOf(tasks);
  await pass();
  queue.restart();
  // Frees one of four places. The seventh file gets it, as it was waiting before the resumed two,
  // which stay in `wait`.
  tasks[2]!.complete();
  await pass(1000);
  expect(states(tasks)).toBe('wait wait done readying readying readying readying');
});

it('sums progress without failed tasks', async () => {
  const tasks = files(3);
  const queue = queueOf(tasks);
  await pass();
  for (const task of tasks) task.resolve();
  await pass(500);
  for (const task of tasks) task.progress(5, 100);
  tasks[0]!.reject();
  tasks[1]!.pause();
  await pass(500);
  // The size includes the failed file. The share leaves it out: 5 + 5 of the 10 + 10 bytes in the
  // paused file and the third one.
  expect([queue.getSize(), queue.getProcessedPercent()]).toEqual([30, 0.5]);
  // Leaves one failed and one paused file. After a removal the queue judges such a mix as `pause`,
  // and with nothing alive its speed is 0.
  queue.removeTask(tasks[2]!);
  await pass();
  expect([queue.getSize(), queue.getSpeed(), queue.getState()]).toEqual([20, 0, 'pause']);
});

it('tells the speed of a folder by all that arrives in it, however small and deep', async () => {
  // `small` is declared one line later, which works because the listing is called only once the
  // queue admits the folder.
  const [inner, large] = [new Folder(() => Promise.resolve(small)), new File()];
  const small = files(100);
  const folder = new Folder(() => Promise.resolve([inner, large]));
  const queue = queueOf([folder]);
  await pass(1000);
  // What had come before a restart isn't the line's.
  large.progress(1e9, 0);
  for (const file of small.slice(0, 80)) {
    file.complete();
    await pass(50);
  }
  const speeds = [inner, folder, queue].map((each) => each.getSpeed());
  // Ten bytes every 50 ms make 200 a second, at each level of the tree.
  for (const speed of speeds) expect(Math.abs(speed - 200)).toBeLessThan(20);
  await pass(4000);
  // Twenty small files are still unfinished, so the zero comes from the lull itself and not from
  // an end of the work.
  expect([inner, folder, queue].map((each) => each.getSpeed())).toEqual([0, 0, 0]);
});

it('looks at no other task of a long queue when one ends', async () => {
  const tasks = files(1000);
  queueOf(tasks);
  await pass(1000);
  // Deep in the wait list. The search for the next task stops at the first that waits, so a
  // question to this one would betray a walk through the queue.
  const asked = vi.spyOn(tasks[500]!, 'getState');
  tasks[0]!.complete();
  await pass(1000);
  expect(asked).not.toHaveBeenCalled();
});

it('leaves a folder paused whose listing ends during the pause, and lists it once', async () => {
  const children = [workingFile(), workingFile()];
  const prepare = vi.fn(() => after(300).then(() => children));
  const folder = new Folder(prepare);
  queueOf([folder]);
  await pass(100);
  // The listing has 200 ms left. Its result must be kept through the pause, as the second start
  // may not ask for it again.
  folder.changeState('pause');
  await pass(5000);
  expect(states([folder, ...children])).toBe('pause wait wait');
  folder.changeState('wait');
  await pass(5000);
  expect(states([folder, ...children])).toBe('done done done');
  expect(prepare).toHaveBeenCalledOnce();
  expect(folder.ends).toEqual([true]);
});

it('is done only when the last failed child is taken out, and then not whole', async () => {
  const children = [workingFile(1), workingFile(1), workingFile()];
  const inner = new Folder(() => Promise.resolve(children));
  const folder = new Folder(() => Promise.resolve([inner]));
  queueOf([folder]);
  await pass(5000);
  inner.removeSubTask(children[0]!);
  await pass(5000);
  expect(states([folder, inner])).toBe('error error');
  // Until now the other failed child kept both folders in `error`. With it gone only the finished
  // one is left, so both end, but not whole.
  inner.removeSubTask(children[1]!);
  await pass(5000);
  expect([folder.ends, inner.ends]).toEqual([[false], [false]]);
});

it.each(['wait', 'readying', 'process'] as const)(
  'prepares a folder again that was recorded in %s without children',
  async (state) => {
    const child = workingFile();
    const recorded = stateOf({ saveState_: state }, false);
    // It gets no children back, so whatever state it begins in, it has to list them before it can
    // end.
    const folder = new Folder(() => Promise.resolve([child]), recorded);
    queueOf([folder]);
    await pass(5000);
    expect(states([folder, child])).toBe('done done');
  },
);

it('leaves paused at a retry of their folder what the user has paused, and takes it up with all', async () => {
  const folder = new Folder(() => Promise.resolve([]), 'error');
  const inner = new Folder(() => Promise.resolve([]), 'error');
  const leaves = [new File('error'), new File('pause'), new File('done')];
  inner.restoreSubTasks(leaves);
  folder.restoreSubTasks([inner]);
  const queue = queueOf([folder]);
  await pass();
  expect(folder.getState()).toBe('error');
  // A retry of the folder reaches down to the failed leaf only; the restart of the whole queue
  // further below takes the paused one too.
  folder.restart();
  await pass(1000);
  expect(states([folder, inner, ...leaves])).toBe('process process readying pause done');
  // One leaf has failed, one is paused and one is done. Nothing is at work, and the folders settle
  // on `error`, not on `pause`.
  leaves[0]!.reject();
  await pass(1000);
  expect(states([folder, inner])).toBe('error error');
  queue.restart();
  await pass(1000);
  expect(states([folder, inner, ...leaves])).toBe('process process readying readying done');
});

it('restores a paused folder paused, though some of it had failed', async () => {
  const folder = new Folder(() => Promise.resolve([]), 'pause');
  const [failed, paused] = [new File('error'), new File('pause')];
  folder.restoreSubTasks([failed, paused]);
  await pass(1000);
  expect(folder.getState()).toBe('pause');
  // The paused child was what held the folder in `pause`; only the failed one is left to judge by.
  folder.removeSubTask(paused);
  await pass(1000);
  expect(folder.getState()).toBe('error');
});

it('is at work again, and can be paused, with what the user takes up in a failed folder', async () => {
  const [inner, folder] = [0, 1].map(() => new Folder(() => Promise.resolve([]), 'error'));
  const child = new File('error');
  inner!.restoreSubTasks([child]);
  folder!.restoreSubTasks([inner!]);
  const queue = queueOf([folder!]);
  // Neither folder is told anything: both leave `error` because something in them is at work
  // again.
  child.restart();
  await pass(1000);
  expect(states([folder!, inner!, child])).toBe('process process readying');
  queue.pause();
  await pass(1000);
  expect(states([folder!, inner!, child])).toBe('pause pause pause');
  queue.restart();
  await pass(1000);
  expect(child.getState()).toBe('readying');
});

it('cancels the children of a failed folder with it', async () => {
  const children = [workingFile(1), new File('pause')];
  const folder = new Folder(() => Promise.resolve([]), 'error');
  folder.restoreSubTasks(children);
  const destroyed = children.map((child) => vi.spyOn(child, 'destroy'));
  // The graph has no way from `error` to `stop`, so the children can't depend on that transition
  // to be reached.
  folder.destroy();
  await pass(5000);
  for (const destroy of destroyed) expect(destroy).toHaveBeenCalled();
  expect(folder.ends).toEqual([]);
});

it('holds every pause and ends whole under random pauses and retries', () =>
  walkAtRandom(async (number) => {
    const random = (below: number) => Math.floor(number() * below);
    const leaves: File[] = [];
    const tree = (depth: number): zvTask => {
      // `push` returns the new length, so the index less one is the leaf just added.
      if (depth === 0 || random(3) === 0) return leaves[leaves.push(workingFile(random(2))) - 1]!;
      const children = Array.from({ length: random(6) }, () => tree(depth - 1));
      // Drawn while the tree is built, not when it is listed, so the order of the draws doesn't
      // hang on the order in which folders are prepared.
      const time = random(400);
      return new Folder(() => after(time).then(() => children));
    };
    const tops = Array.from({ length: 5 }, () => tree(3));
    const queue = queueOf(tops);
    for (let round = 0; round < 12; round++) {
      await pass(random(1500));
      queue.pause();
      // Half of the pauses last less than 300 ms, so some restarts meet tasks whose listing or
      // step was only just cut short.
      await pass(random(2) ? random(300) : 3000);
      if (random(2)) {
        await pass(3000);
        expect(leaves.filter((leaf) => leaf.isPending() || leaf.isRunning())).toEqual([]);
        expect(queue.getAliveTaskCount()).toBe(0);
      }
      queue.restart();
    }
    // A leaf fails once at most, so one retry gets it through; the long passes leave time for work
    // that runs two at a time.
    for (let round = 0; round < 4; round++) {
      await pass(120_000);
      queue.restart();
    }
    expect(queue.getState()).toBe('complete');
    expect([...tops, ...leaves].filter((task) => !task.isWhole())).toEqual([]);
  }));

it.each([
  ['goes on to', 'readying', () => {}],
  ['pauses also', 'pause', (folder: Folder) => folder.pause()],
])('%s the last of very many children while they are being queued', async (_name, state, act) => {
  const last = new File();
  const folder = new Folder(() => Promise.resolve([]));
  // A queue adds 500 tasks a turn, so 9001 take 19 turns and `last` comes alone in the final one.
  // Until then the folder must not take 9000 finished children for its end.
  folder.restoreSubTasks([...Array.from({ length: 9000 }, () => new File('done')), last]);
  act(folder);
  await pass(1000);
  expect([last.getState(), folder.getDoneTaskCount(), folder.ends]).toEqual([state, 9000, []]);
});
