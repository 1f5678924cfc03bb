import { bridge } from '@shared/bridge';
import { zvDownload } from '@transfer/download';
import { registerManager } from '@features/transfers';
import { store } from '@core/store';
import { callerSpace, firstOf, type Nodes, type OperatorOptions } from '../operatorOptions';

/** Fetches the first item and opens it with its program. */
export function editInTeam(items: Nodes, options: OperatorOptions = {}): void {
  const node = firstOf(items);
  if (!node) return;
  const { env, fs } = bridge();
  const { downloadContext } = callerSpace(options, node);
  const tasks = zvDownload.submitDownload(env.editPath, [node], downloadContext, () => {
    const [task] = tasks;
    // The name that the file got on this computer, whatever the cloud's name holds.
    if (task) void fs.openFile(`${task.getDestPath()}/${task.getName()}`);
  });
  registerManager();
  store.commit('manager/addTasks', tasks);
}
