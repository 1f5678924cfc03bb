/*
 * Drives a real BatchRunner with invented request functions and checks what it sends and reports.
 * Most cases go through `run`, which writes the runner's events down as short strings, so that
 * order and contents are compared together. Between them the cases cover how items are split into
 * steps, how codes sort them into done and failed, and how a run ends early.
 */
import { describe, expect, it, vi } from 'vitest';
import { FileNode } from '@shared/model/fileNode';
import { BatchRunner, type BatchOptions, type StepData, type StepResults } from './batchRunner';

const folder = (key: string) =>
  new FileNode({ dir_key: key, dir_name: key, pdir_key: 'p', ppdir_key: 'pp' });
const file = (id: string) => new FileNode({ file_id: id, filename: id });
const ids = (nodes: FileNode[]) => nodes.map((node) => node.getId()).join(' ');

/** Every item answered with 0, except those named with another code. */
function answerAll(codes: Record<string, number> = {}) {
  return async ({ dir_list = [], file_list = [] }: StepData): Promise<StepResults> => ({
    dir_list: dir_list.map(({ dir_key }) => ({ dir_key, retcode: codes[dir_key] ?? 0 })),
    file_list: file_list.map(({ file_id }) => ({ file_id, retcode: codes[file_id] ?? 0 })),
  });
}

/**
 * Listeners are attached before the run starts, because the first "process" comes during it. In
 * each line the done ids stand before the bar and the failed ones after it: `process gone|bad`.
 */
async function run<Answer extends object>(options: BatchOptions<Answer>) {
  const events: string[] = [];
  const runner = new BatchRunner(options);
  runner
    .$on('process', (done, failed) => events.push(`process ${ids(done)}|${ids(failed)}`))
    .$on('alldone', (done, failed) => events.push(`alldone ${ids(done)}|${ids(failed)}`))
    .$on('fail', (error) => events.push(`fail ${error.msg}`));
  await runner.run();
  return { events, runner };
}

describe('BatchRunner', () => {
  it('sends folders before files in steps of at most ten, one after the other', async () => {
    const files = Array.from({ length: 22 }, (_, index) => file(`f${index}`));
    const requestFn = vi.fn(answerAll());
    await run({ files: [...files, folder('a'), folder('b'), folder('c')], requestFn });
    const sizes = requestFn.mock.calls.map(([{ dir_list, file_list }]) => [
      dir_list?.length,
      file_list?.length,
    ]);
    // The 3 folders leave room for 7 files, and the other 15 go as 10 and 5. A step without
    // folders has no `dir_list` at all, hence undefined and not 0.
    expect(sizes).toEqual([
      [3, 7],
      [undefined, 10],
      [undefined, 5],
    ]);
    expect(requestFn.mock.calls[0]![0].dir_list![0]).toEqual({
      ppdir_key: 'pp',
      pdir_key: 'p',
      dir_key: 'a',
      dir_name: 'a',
    });
  });

  it('sorts the items out by their codes, the latest step first', async () => {
    const { events, runner } = await run({
      files: [file('gone'), file('bad'), file('ok')],
      stepNum: 2,
      requestFn: answerAll({ gone: 1020, bad: 7 }),
    });
    // Lists grow from step to step, with newer items in front: `ok` comes second but stands before
    // `gone`. Code 1020 counts as success by default, 7 does not.
    expect(events).toEqual(['process gone|bad', 'process ok gone|bad', 'alldone ok gone|bad']);
    expect(runner.getFailRetList()).toEqual([{ file_id: 'bad', retcode: 7 }]);
  });

  it('counts what an answer leaves out as failed and finds keys written in another case', async () => {
    const { events, runner } = await run({
      files: [folder('AbC'), file('left out')],
      requestFn: async () => ({ safe_rsp: { dir_list: [{ dir_key: 'aBc', retcode: 0 }] } }),
      handleResponse: (answer) => answer.safe_rsp,
    });
    expect(events.at(-1)).toBe('alldone AbC|left out');
    // No entry came for this item, so the runner makes one up with retcode -1.
    expect(runner.getFailRetList()).toMatchObject([{ file_id: 'left out', retcode: -1 }]);
  });

  it.each([
    ['a refused request', () => Promise.reject({ ret: 5, msg: 'refused' }), 'fail refused'],
    [
      'an answer about other items',
      async () => ({ file_list: [{ file_id: 'stranger', retcode: 0 }] }),
      'fail cannot find the true file, maybe the server response data invalid',
    ],
  ])('ends with the error after %s', async (_case, second, message) => {
    const answers = [answerAll(), second];
    const { events } = await run({
      files: [file('1'), file('2'), file('3')],
      stepNum: 1,
      // The first step succeeds and the second fails. File 3 is then never requested, and no
      // "alldone" follows.
      requestFn: (step) => answers.shift()!(step),
    });
    expect(events).toEqual(['process 1|', message]);
  });
});
