import type { Place } from '@core/place';
import { store } from '@core/store';
import { failureText } from '@shared/base/failureText';
import { oneAtATime, openDialog, trackProgress, zvToast } from '@shared/ui';
import { OfflineFileNode, type ParsedLink } from '@transfer/offline';
import { newDriveRoot } from '../upload/destinations';
import { parseMagnet, parseTorrent } from './offlineParser';
import ZvOfflineBox, { type OfflineSource } from './ZvOfflineBox.vue';
import ZvOfflineResult, { type OfflineChoice } from './ZvOfflineResult.vue';

/** Asks for a torrent or a link until the service makes sense of one. */
export function start({ isCurrent }: Place): void {
  if (!store.getters['userInfo/loaded'] || !isCurrent()) return;
  openDialog(ZvOfflineBox, (finish: () => void) => ({
    onClose: finish,
    onSubmit: oneAtATime(async (source: OfflineSource) => {
      const progress = trackProgress('正在解析种子', 0);
      try {
        showResult(await parse(source));
        finish();
      } catch (error) {
        zvToast.error(failureText(error, '解析种子出错，请重试'));
      } finally {
        progress.end();
      }
    }),
  }));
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
    onSubmit: oneAtATime((choice: OfflineChoice) =>
      store.dispatch('manager/downloadOffline', { offlineInfo, ...choice }).then(finish, () => {}),
    ),
  }));
}
