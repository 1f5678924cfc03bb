/*
 * Works out which commands the toolbar offers for all tasks and a row's menu for a single one,
 * each with the function that carries it out. The toolbar goes by the groups made from the list
 * and dispatches store actions. A row's menu goes by the state of its task and either changes that
 * state itself or hands the task to the store. Nothing is kept between calls, so commands have to
 * be worked out anew once a state has changed.
 */
import type { WindowStore } from '@core/store';
import { isOffline, wantsPassword, type ListedTask } from '@features/transfers';
import { zvConfirm, type MenuEntry } from '@shared/ui';
import { ParentTask, TaskState } from '@transfer/tasks';
import type { TaskGroups } from './taskGroups';
import { canRetry } from './taskTexts';

/** An entry of a menu together with what it does. */
export interface Command extends MenuEntry {
  method: string;
  run: () => unknown;
}

const TOOLBAR_BUTTONS = 3;

/** What can be done with all tasks. */
export function toolbarCommands(
  store: WindowStore,
  { states, underWay, failed: failures }: TaskGroups,
): Command[] {
  const [paused, failed, done] = [states.has('pause'), states.has('error'), states.has('done')];
  const retriable = failures.some(canRetry);
  // More states than these three account for means that something else is there: paused, failed
  // and running give 3 > 2, paused and failed alone 2 > 2.
  const running = states.size > Number(paused) + Number(failed) + Number(done);
  // `underWay` holds paused and offline tasks too, and neither can be paused here.
  const pausable = underWay.some((task) => !task.isPause() && !isOffline(task));
  // Starting or retrying all is offered once nothing is left to pause, so neither stands beside
  // the pause button.
  const table = [
    ['开始全部', 'startall', 'play', 'manager/startAll', paused && !pausable],
    ['暂停全部', 'pauseall', 'pause', 'manager/pauseAll', pausable],
    ['取消全部', 'cancelall', 'close', 'manager/cancelAll', states.size > 0],
    ['重试失败项', 'retryall', 'refresh', 'manager/retryError', retriable && !pausable],
    ['清空失败项', 'removeerrorall', 'trash', 'manager/cancelError', failed && !running],
    ['清空已完成', 'removerecord', 'trash', 'manager/removeRecord', done && !running],
    ['清空已暂停', 'cancelPause', 'trash', 'manager/cancelPause', paused],
  ] as const;
  // Places are counted after the absent entries are gone: the first three present are buttons, and
  // from the fourth on they are marked `more`.
  return table
    .filter(([, , , , isPresent]) => isPresent)
    .map(([name, method, icon, action], place) => ({
      name,
      method,
      icon,
      more: place >= TOOLBAR_BUTTONS,
      run: () => {
        // Just cancelling all asks first, and just while something is running or paused. With
        // failed and finished tasks alone no work would be lost.
        if (method !== 'cancelall' || !(running || paused)) return store.dispatch(action);
        zvConfirm.alert({
          title: name,
          msg: `还有任务${running ? '在进行中' : '没有完成'}，确定要全部取消吗？`,
          desc: '取消后未完成的任务不能继续',
          ok: () => void store.dispatch(action),
        });
      },
    }));
}

/** The context menu of a task's row. */
export function taskCommands(store: WindowStore, task: ListedTask): Command[] {
  const resume = () => resumeTask(store, task);
  const cancel = command('取消任务', 'cancel', () => store.dispatch('manager/cancelTask', task));
  // The service goes on with what it fetches.
  if (isOffline(task) && task.isAlive()) return [cancel];
  const underWay = [command('暂停', 'pause', () => task.changeState(TaskState.PAUSE)), cancel];
  switch (task.getState()) {
    case TaskState.PENDING:
      // Small files come down in this state.
      return task.getBizType() === 'download' ? underWay : [];
    case TaskState.RUNNING:
      return underWay;
    case TaskState.PAUSE:
      return [command('继续', 'start', resume), cancel];
    case TaskState.FAIL:
      // A failure that can't be retried gets no commands for its children either.
      if (!canRetry(task)) return [cancel];
      return [command('重试', 'retryTask', resume), cancel, ...failedChildCommands(task)];
    case TaskState.DONE:
      return [
        command(locationName(task), 'open', () => store.dispatch('manager/location', task)),
        command('清除记录', 'removeTask', () => store.dispatch('manager/removeTask', task)),
        command('清空已完成', 'removeRecord', () => store.dispatch('manager/removeRecord')),
      ];
    default:
      return [];
  }
}

export function resumeTask(store: WindowStore, task: ListedTask): void {
  // A task that wants a password is left to the store. Any other goes back to idle, from where it
  // is tried again.
  if (wantsPassword(task, store.state)) store.commit('manager/resumeWithPassword', task);
  else task.changeState(TaskState.IDLE);
}

export function locationName(task: ListedTask): string {
  return task.getBizType() === 'download' ? '查看本地目录' : '跳转到目录';
}

function failedChildCommands(task: ListedTask): Command[] {
  // The calls for failed children exist on parent tasks, hence the check of the class before the
  // count.
  if (!(task instanceof ParentTask) || task.getSubErrTaskCount() === 0) return [];
  return [
    command('重试失败项', 'retrySubErrorTask', () => {
      for (const child of task.getSubErrorTask()) child.changeState(TaskState.IDLE);
    }),
    command('取消失败项', 'cancelSubErrorTask', () => task.removeSubTasks(task.getSubErrorTask())),
  ];
}

function command(name: string, method: string, run: Command['run']): Command {
  return { name, method, run };
}
