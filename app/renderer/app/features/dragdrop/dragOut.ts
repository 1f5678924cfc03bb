import type { ShellNotifierBridge } from '@bridge';
import { emitter } from '@core/emitter';
import type { Place } from '@core/place';
import { whenIn } from '@shared/base/gate';
import type { FileNode } from '@shared/model/fileNode';
import { zvToast } from '@shared/ui';
import { itemsText } from '../upload/itemsText';

let notifier: ShellNotifierBridge | undefined;

/**
 * Lets the drag leave the window: it carries a file that file managers are asked to move, and the main
 * process learns into which folder they do. That may be long after the drag.
 */
export function letOut(event: DragEvent, items: readonly FileNode[], place: Place): void {
  const desktop = window.remoteRequire('desktop');
  const file = desktop.lentFile();
  const mayLeave = items.every((item) => !item.isBelongTeam() || item.hasTeamAuth('DOWNLOAD'));
  if (!file || !mayLeave) return;
  event.dataTransfer!.items.add(file);
  event.dataTransfer!.effectAllowed = 'move';
  notifier ??= desktop.remote.get('ShellNotifier');
  const dragId = `${items[0]!.getName()}.url`;
  const arrive = whenIn((id: string, savePath: string) => {
    if (id !== dragId) return;
    emitter.emit('operator:action', 'download', items, { ...place, dnd: true, savePath });
    tellDownload(items);
  });
  notifier.NotifyChangeTargetPath(arrive);
  notifier.NotifyChangeStart(dragId);
  const source = event.target!;
  const tellEnd = () => notifier?.NotifyChangeEnd(dragId);
  // Wherever it ended: a good drop outside looks like none. Only what the page took itself is surely not there.
  source.addEventListener('dragend', tellEnd, { once: true });
  const stay = () => source.removeEventListener('dragend', tellEnd);
  document.addEventListener('drop', stay, { capture: true, once: true });
}

/** Says that items are on their way to where another program put them. */
export function tellDownload(items: readonly FileNode[]): void {
  zvToast.info(`开始下载 ${itemsText(items[0]!.getName(), items.length)}`);
}
