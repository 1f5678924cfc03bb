import { store } from '@core/store';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { isOutage, type zvTask } from '@transfer/tasks';

const PAUSE = 15_000;
/** What fails while the service is there may do so for ever. */
const MOST_TRIES = 20;

/**
 * To be called when tasks may have failed: takes up those that the service was out of reach for, once it
 * is back. Nobody is to sit by a bad line.
 */
export function resumingAfterOutage(failed: () => zvTask[]): () => void {
  const tries = new WeakMap<zvTask, number>();
  const triesOf = (task: zvTask) => tries.get(task) ?? 0;
  const find = () =>
    failed().filter((task) => triesOf(task) < MOST_TRIES && hasFailedBy(task, isOutage));
  let isWaiting = false;

  async function resume(): Promise<void> {
    isWaiting = false;
    if (find().length === 0) return;
    const isBack = await diskServices('PERSON')
      .fetchChangeMark(store.state.userInfo.main_dir_key ?? '')
      .then(
        () => true,
        (error: unknown) => !isOutage(error),
      );
    for (const task of isBack ? find() : []) {
      tries.set(task, triesOf(task) + 1);
      task.restart();
    }
    wait();
  }

  function wait(): void {
    if (isWaiting) return;
    isWaiting = true;
    setTimeout(() => void resume(), PAUSE);
  }
  return wait;
}

/** The task or one below it. */
export function hasFailedBy(task: zvTask, isCause: (error: unknown) => boolean): boolean {
  if (!task.isFail()) return false;
  return (
    isCause(task.getErrorInfo()) || task.getSubTasks().some((each) => hasFailedBy(each, isCause))
  );
}
