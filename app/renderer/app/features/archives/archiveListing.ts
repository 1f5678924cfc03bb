/*
 * Fetches an archive's listing and builds the tree that a previewer shows. The first request
 * either brings the entries at once or leads to polling a task until they come. Success and
 * failure both end up in the reactive `state`, and both are reported to the statistics. When the
 * component's scope ends, polling stops.
 */
import { onScopeDispose, reactive } from 'vue';
import type { SdkError } from '@bridge';
import type { ArchiveList } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { failureText } from '@shared/base/failureText';
import { pause } from '@shared/base/pause';
import { report } from '@shared/base/report';
import type { FileNode } from '@shared/model/fileNode';
import { unasked } from '@shared/requests/asked';
import { outlastRestart } from '@transfer/tasks';
import { reportPreview } from '../preview/previewStatistic';
import { archiveRoot, fillArchiveTree } from './archiveTree';
import { listingRequests } from './listingRequests';

const POLL_INTERVAL = 2000;
const LISTING_MEASUREMENT = 185000432;
const POLLING_MEASUREMENT = 185000433;

export interface ListedArchive {
  fileNode: FileNode;
  shareKey?: string;
  reportType?: string;
  /** The alias of the calling view. */
  busitype?: string;
}

/** Fetches an archive's listing once, and waits for it only as long as its component lives. */
export function useArchiveListing({ fileNode, shareKey, reportType, busitype }: ListedArchive) {
  // Not reactive itself: the view learns through `state.success` that the tree is filled.
  const rootNode = archiveRoot(fileNode);
  const state = reactive({ success: false, errorMsg: '', process: 0, hasHiddenNames: false });
  const requests = listingRequests(fileNode, shareKey);
  const closed = new AbortController();
  // Needs an active scope, so the function has to be called during a component's setup.
  onScopeDispose(() => closed.abort());

  const start = performance.now();
  const measure = (id: number, code: number) =>
    report.md({ id, code, type: code === 0 ? 0 : 1, delay: Math.round(performance.now() - start) });
  const count = (ret: number, seconds = (performance.now() - start) / 1000) =>
    reportPreview(fileNode, { mod: busitype ?? '', reportType }, ret, seconds);

  // Fills the tree before `success` is set, so a view that reacts to the flag finds the entries in
  // place.
  function show(list: ArchiveList): void {
    fillArchiveTree(rootNode, list);
    Object.assign(state, { success: true, process: 100 });
  }

  // Returns the failure's code so that the callers can report it.
  function fail(error: unknown, fallback: string): number {
    const { ret } = error as SdkError;
    state.errorMsg = failureText(error, fallback);
    state.hasHiddenNames = ret === resultCodes.archiveNamesLocked;
    return ret;
  }

  async function load(): Promise<void> {
    try {
      const { has_got_list, list_rsp, task_id } = await unasked(requests.list);
      measure(LISTING_MEASUREMENT, 0);
      // `poll` handles its own failures and does its own counting, so nothing is counted twice
      // here.
      if (!has_got_list || !list_rsp) return await poll(task_id);
      show(list_rsp);
      count(0);
    } catch (error) {
      const ret = fail(error, '获取预览信息失败，请稍后再试');
      measure(LISTING_MEASUREMENT, ret);
      count(ret);
    }
  }

  async function poll(taskId?: string): Promise<void> {
    let ret = 0;
    try {
      while (!state.success) {
        // A closed preview leaves without any report, being neither a success nor a failure.
        if (closed.signal.aborted) return;
        const answer = await outlastRestart(
          () => requests.progress(taskId),
          () => !closed.signal.aborted,
        );
        state.process = answer.decompress_progress ?? 0;
        // Status 0 alone doesn't end the loop; without entries it asks again after the pause.
        if (answer.decompress_status === 0 && answer.list_rsp) show(answer.list_rsp);
        else await pause(POLL_INTERVAL, closed.signal);
      }
    } catch (error) {
      ret = fail(error, '获取预览信息失败');
    }
    // The delay runs from `start`, so it includes the listing request as well as the polling.
    measure(POLLING_MEASUREMENT, ret);
    // Passes 0 seconds explicitly, where a listing that came at once is counted with its elapsed
    // time.
    count(ret, 0);
  }

  return { rootNode, state, ended: load() };
}
