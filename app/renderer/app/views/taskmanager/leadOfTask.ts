import { zvHelper } from '@features/account/zvHelper';
import { openShared } from '@features/share';
import { isOffline, type ListedTask } from '@features/transfers';
import { resultCodes } from '@protocol/resultCodes';
import { leadOf, type Lead } from '@shared/ui';
import { TaskState } from '@transfer/tasks';
import { causeOf } from './taskTexts';

/** A failure that the user can do nothing about. */
const NEEDS_SUPPORT = 2002021;

/** Where the user can do something about a task's failure. */
export function leadOfTask(task: ListedTask): Lead | undefined {
  if (!task.isFail()) return undefined;
  const cause = causeOf(task);
  if (cause.ret === NEEDS_SUPPORT) return { name: '请点击反馈联系我们', go: () => zvHelper.show() };
  const link = isOffline(task) ? undefined : task.getLink?.();
  if (!link || cause.ret !== resultCodes.wrongSharePassword) return leadOf(cause);
  const ask = async () => {
    const opened = await openShared(link.share_key).catch(() => undefined);
    if (!opened) return;
    link.pwd = opened.pwd;
    task.changeState(TaskState.IDLE);
  };
  return { name: '输入访问密码', go: () => void ask() };
}
