import type { Place } from '@core/place';
import { store } from '@core/store';
import { inSameEvent, oneAtATime, openDialog, tellFailure, trackProgress } from '@shared/ui';
import { OfflineFileNode, OfflineTask, type ParsedLink } from '@transfer/offline';
import { newDriveRoot } from '../upload/destinations';
import { parseMagnet, parseTorrent } from './offlineParser';
import ZvOfflineBox, { type OfflineSource } from './ZvOfflineBox.vue';
import ZvOfflineResult, { type OfflineChoice } from './ZvOfflineResult.vue';

/** Asks for a torrent or a link until the service makes sense of one. */
export function start({ isCurrent }: Place): void {
  if (!store.getters['userInfo/loaded'] || !isCurrent()) return;
  let isOver = false;
  const { answer } = openDialog(ZvOfflineBox, (finish: (parsed?: ParsedLink) => void) => ({
    onClose: finish,
    onSubmit: oneAtATime(async (source: OfflineSource) => {
      const progress = trackProgress('正在解析种子', 0);
      try {
        const parsed = await inSameEvent(parse(source));
        if (isOver) giveUp(parsed);
        else finish(parsed);
      } catch (error) {
        if (!isOver) tellFailure(error, '解析种子出错，请重试');
      } finally {
        progress.end();
      }
    }),
  }));
  void answer.then((parsed) => {
    isOver = true;
    if (parsed) showResult(parsed);
  });
}

/** The service has begun with a link to one file, and is asked until it forgets it. */
function giveUp({ task_id }: ParsedLink): void {
  if (task_id) store.state.manager!.offlineTaskQueue.removeTask(new OfflineTask({ task_id }));
}

async function parse(source: OfflineSource): Promise<ParsedLink> {
  if (source.type === 'torrent') {
    return { ...(await parseTorrent(source.file)), type: 'torrent', name: source.file.name };
  }
  const answer = await parseMagnet(source.magnetUrl);
  return { ...answer, type: 'magnet', name: answer.dir_name || source.magnetUrl };
}

/** A link to one file is under way already, and has nothing to choose from. */
function showResult(offlineInfo: ParsedLink): void {
  const { file_list: files = [], type, name } = offlineInfo;
  if (files.length === 0) return void store.dispatch('manager/loadOfflineTasks');
  const fileNodes = files.map((file) => new OfflineFileNode(file));
  for (const node of fileNodes) node.setOfflineInfo(offlineInfo);
  openDialog(ZvOfflineResult, (finish: () => void) => ({
    rootNode: newDriveRoot(),
    fileNodes,
    type,
    name,
    onClose: finish,
    // The store tells of a failure; the choice stays for another try.
    onSubmit: (choice: OfflineChoice) =>
      store.dispatch('manager/downloadOffline', { offlineInfo, ...choice }).then(finish, () => {}),
  }));
}
