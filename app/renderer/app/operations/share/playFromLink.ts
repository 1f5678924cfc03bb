/*
 * Plays one video of a share link. The link is opened with its password first; then the service is
 * asked for play data, which becomes the player's request. The same question is put again whenever
 * the player wants fresh data for this file.
 */
import type { VideoPlayRequest } from '@bridge';
import { openShared } from '@features/share';
import { bridge } from '@shared/bridge';
import { FileNode } from '@shared/model/fileNode';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { showWhile, tellFailure } from '@shared/ui';
import { playRequest } from '../preview/cloudPlay';
import type { PlaySharedOptions } from './index';

const PLAYABLE = [0, 25834];

export async function playFromLink({ payload }: PlaySharedOptions): Promise<void> {
  const { sharePwd, ...place } = payload;
  const { shareKey, fileId, pDirKey } = place;
  const { fileList } = await openShared(shareKey, sharePwd);
  // A file that isn't in the opened list still plays: a node with just its two keys is enough, and
  // the size then comes from the service's answer.
  const film =
    fileList.find((node) => node.getId() === fileId && node.getPdirKey() === pDirKey) ??
    new FileNode({ file_id: fileId, pdir_key: pDirKey });
  const request = await fetchPlayRequest(film, place);
  const player = bridge().ui.player();
  player.on('refresh', ({ fileid }: { fileid: string }) => {
    if (fileid !== fileId) return;
    fetchPlayRequest(film, place)
      .then((fresh) => player.play(fresh))
      .catch(tellFailure);
  });
  await showWhile(player.play(request), '正在打开视频');
}

async function fetchPlayRequest(
  film: FileNode,
  place: PlaySharedOptions['payload'],
): Promise<VideoPlayRequest> {
  const answer = await shareServices('PERSON').queryShareVideoPlayData(place);
  const { cloud_play_retcode: ret = 0, cookie_name, cookie_value } = answer;
  // An answer without a code counts as 0 and passes. The thrown object has the `ret` and `msg` of
  // a service error.
  if (!PLAYABLE.includes(ret)) throw { ret, msg: `获取播放链接失败:${ret}` };
  return {
    ...playRequest(film, { origin_video_play_info: { cookie_name, cookie_value } }),
    original_url:
      answer.https_cloud_play_url || answer.https_download_url || answer.cloud_play_url || '',
    filesize: film.getSize() || answer.file_size || 0,
    watermark: answer.watermark,
  };
}
