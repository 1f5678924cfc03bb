import { shallowReactive } from 'vue';
import type { SdkError } from '@bridge';
import { announce, type Change } from '@core/changes';
import type { UnsavedWork } from '@core/unsavedWork';
import { namespace } from '@shared/base/console';
import { failureText } from '@shared/base/failureText';
import type { FileNode } from '@shared/model/fileNode';
import type { BatchAnswer } from '@shared/spaces';
import {
  tellOfFailure,
  trackProgress,
  zvConfirm,
  zvLimit,
  zvToast,
  type ToastOptions,
} from '@shared/ui';
import { isOutage } from '@transfer/tasks';
import { BatchRunner, DONE, DONE_OR_GONE, type ItemResult } from './batchRunner';
import { refreshIfOutdated, refreshView } from './refreshView';

export interface Batch {
  /** Names the operation, also in the log. */
  name: string;
  texts: BatchTexts;
  nodes: readonly FileNode[];
  /** The view that shows the items. It lists them anew when some failed: they may have gone elsewhere. */
  mod?: string;
  /** An item that is no longer there is where the user wants it. Else it counts as failed. */
  goneIsDone?: boolean;
  /** Whoever began again after an outage would have twice what is done by then: offers to go on with the rest. */
  isCopy?: boolean;
  /** Runs under the progress line before the first step. A text that it answers ends the batch. */
  check?: () => Promise<string | undefined>;
  /** What the views are told once these are done. Of a copy some may have come although its answer did not. */
  changes: (done: FileNode[]) => Change[];
  /** Sends one step: a few items, folders first. */
  request: (step: FileNode[]) => Promise<BatchAnswer>;
  /** Answers true for a failed request that it has told the user of in its own way. */
  explain?: (error: SdkError) => boolean;
}

export interface BatchTexts {
  running: string;
  success: string | ToastOptions;
  /** Both stand ahead of the service's reason. Without the second, the first serves for it too. */
  someFailed: string;
  allFailed?: string;
}

export interface BatchOutcome {
  /** What the service has done, also before a request failed. */
  done: FileNode[];
  /** A request failed as a whole, and no further one was sent. */
  error?: SdkError;
  /** `check` let nothing be sent. */
  isRefused?: true;
}

const logger = namespace('operator');

/** The operation's name for each; it answers whether all was done. */
const underWay = shallowReactive(new Map<Promise<boolean>, string>());

/** Who quits in the middle would never hear that the rest was left undone. */
export const batchesUnderWay: UnsavedWork = {
  isThere: () => underWay.size > 0,
  save: async () => (await Promise.all(underWay.keys())).every(Boolean),
};

/** Tells the user who is about to delete for ever what may not be back yet. */
export function tellOfRestore(): boolean {
  const isRestoring = [...underWay.values()].includes('restore');
  if (isRestoring) zvToast.warn('文件还在还原，请稍后再删除');
  return isRestoring;
}

const TIME_TO_READ_FAILURE = 6000;

/** Carries an operation over many items, shows how far it is and says how it ended. Never rejects. */
export async function runBatch(batch: Batch): Promise<BatchOutcome> {
  const { name, texts, nodes } = batch;
  if (nodes.length === 0) return { done: [] };
  logger.log(`start ${name}`);
  let progress = trackProgress(texts.running, nodes.length);
  const refusal = await batch.check?.().catch(failureText);
  if (refusal) {
    progress.end();
    zvToast.error(refusal);
    return { done: [], isRefused: true };
  }

  let error: SdkError | undefined;
  const runner = new BatchRunner({
    files: nodes,
    okRets: batch.goneIsDone ? DONE_OR_GONE : DONE,
    requestFn: (_step, dirs, files) => batch.request([...dirs, ...files]),
  })
    .$on('process', (done) => progress.update(done.length))
    .$on('fail', (failure) => (error = failure));
  const run = async () => {
    const running = runner.run().then(() => !error && runner.failList.length === 0);
    underWay.set(running, name);
    try {
      await running;
    } finally {
      underWay.delete(running);
      progress.end();
    }
  };
  await run();
  while (error && (await wantsTheRest(batch, error, runner))) {
    error = undefined;
    progress = trackProgress(texts.running, nodes.length);
    progress.update(runner.succList.length);
    await run();
  }

  const { succList: done, failList } = runner;
  if (error) {
    tellOfError(batch, error, done.length);
    refreshIfOutdated(error, batch.mod);
  } else if (failList.length > 0) {
    tellOfFailedItems(batch, runner);
    refreshView(batch.mod);
  } else zvToast.ok(texts.success);
  batch.changes(done).forEach(announce);
  // What stays selected is what a second try is for.
  if (done.length < nodes.length) for (const node of done) node.setSelected(false);
  return { done, error };
}

async function wantsTheRest(batch: Batch, error: SdkError, { succList }: BatchRunner<BatchAnswer>) {
  if (!batch.isCopy || succList.length === 0 || !isOutage(error)) return false;
  return new Promise<boolean>((resolve) =>
    zvConfirm.info({
      title: batch.texts.someFailed.replace(':', ''),
      msg: `已完成${succList.length}项，其余${batch.nodes.length - succList.length}项未完成`,
      desc: failureText(error),
      okBtnText: '继续',
      ok: () => resolve(true),
      cancel: () => resolve(false),
    }),
  );
}

function tellOfError(batch: Batch, error: SdkError, done: number): void {
  const { name, texts, nodes, explain } = batch;
  logger.error(`${name} fail ret: ${error.ret} msg: ${error.msg}`);
  const reason = failureText(error);
  if (!reason || explain?.(error)) return;
  const teamUin = teamOf(batch);
  if (done === 0) return void tellOfFailure(error, reason, { teamUin });
  const rest = `已完成${done}项，其余${nodes.length - done}项未完成`;
  const message = `${texts.someFailed}${reason}（${rest}）`;
  tellOfFailure(error, message, { duration: TIME_TO_READ_FAILURE, teamUin });
}

/** The one that the items go to, whichever is shown by now. */
function teamOf({ changes }: Batch): number | undefined {
  return changes([]).find(({ into }) => into)?.space.downloadContext.team_uin;
}

function tellOfFailedItems(batch: Batch, runner: BatchRunner<BatchAnswer>): void {
  const { name, texts, nodes } = batch;
  const results = runner.getFailRetList();
  const { retcode, retmsg = '' } = results[0]!;
  logger.error(`${name} part fail ret: msg: ${retmsg}`);
  const { succList, failList } = runner;
  const opening = succList.length > 0 ? texts.someFailed : (texts.allFailed ?? texts.someFailed);
  const teamUin = teamOf(batch);
  if (nodes.length === 1)
    return void tellOfFailure({ ret: retcode }, opening + retmsg, { teamUin });
  tellOfResults(opening, results, failList, teamUin);
}

/** The reason of the first item, how many share it, and how many failed for another one. */
export function tellOfResults(
  opening: string,
  results: readonly ItemResult[],
  nodes: readonly FileNode[],
  teamUin?: number,
): void {
  const { retcode, retmsg = '', file_id, dir_key = '' } = results[0]!;
  // The service may write a folder's key in another case.
  const first = nodes.find((node) => node.getId() === (file_id || dir_key)) ?? nodes[0]!;
  const count = results.filter((each) => (each.retmsg ?? '') === retmsg).length;
  const others = count > 1 ? `等${count}项` : '';
  const rest = results.length > count ? `，另有${results.length - count}项未完成` : '';
  const message = `${opening}${retmsg}（“${zvLimit(first.getName(), 20)}”${others}）${rest}`;
  tellOfFailure({ ret: retcode }, message, { duration: TIME_TO_READ_FAILURE, teamUin });
}
