/*
 * Plays films in the native video player, straight from the service's addresses. One player is
 * kept for as long as its window is open, and each further film goes to it. Two records steer it:
 * the film asked for last, and the film whose data has arrived. Answers come late, so each is
 * checked against these records before it reaches the player; a newer film, the Escape key or a
 * closed safebox makes it void.
 */
import type { PlayerController, VideoPlayRequest } from '@bridge';
import type { DiskFileCloudPlayMsgRsp } from '@protocol';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { account } from '@shared/requests/account';
import { driveOf } from '@shared/requests/diskServices';
import { addressOf, downloadUrlService } from '@shared/requests/downloadUrlService';
import { toFileItem } from '@shared/requests/itemRecords';
import type { Space } from '@shared/spaces';
import { showNativeNotice, showWhile, tellFailure } from '@shared/ui';
import { emitter } from '@core/emitter';
import { here, untilEscape, type Place } from '@core/place';
import { store } from '@core/store';
import { teamWatermark } from '@features/team';
import { refreshIfOutdated } from '../refreshView';
import { nativePlayerEnable } from './nativePlayerEnable';

/**
 * Emptied when the window closes, so that the next film creates a new player.
 */
let cloudVideoPlayer: CloudVideoPlayer | undefined;

export async function playInCloud(film: FileNode, space: Space, place: Place): Promise<void> {
  if (!nativePlayerEnable()) {
    await showNativeNotice('云播', '当前系统版本不支持云播', '请更新系统或下载到本地播放');
    return;
  }
  cloudVideoPlayer ??= new CloudVideoPlayer(() => (cloudVideoPlayer = undefined));
  await showWhile(cloudVideoPlayer.play({ film, space, place }), '正在打开视频');
}

/**
 * Compared by identity, not by content: opening the same film twice makes two records, and the
 * older one gives way.
 */
interface Playing {
  film: FileNode;
  space: Space;
  /** Where it was opened. */
  place: Place;
}

/** Feeds the video player with a film's addresses, and with fresh ones when it asks. */
class CloudVideoPlayer {
  private readonly player_: PlayerController = bridge().ui.player();
  /** What was asked for last. */
  private wish_: Playing | undefined;
  /**
   * Set only once the film's data is there. The player's events are matched against it, so those
   * for another film are ignored.
   */
  private playing_: Playing | undefined;

  constructor(closed: () => void) {
    // Treats the two records apart: a film still on its way is forgotten, so its answer will be
    // dropped, while one that is playing has its window closed.
    const leaveSafebox = () => {
      if (this.wish_?.space.downloadContext.safebox) this.wish_ = undefined;
      if (this.playing_?.space.downloadContext.safebox) void this.player_.close();
    };
    emitter.on('safebox:closed', leaveSafebox);
    // Without taking the listener off, the emitter would hold on to this player and call it at
    // each later closing of the safebox.
    this.player_.once('close', () => {
      emitter.off('safebox:closed', leaveSafebox);
      closed();
    });
    this.player_.on('refresh', ({ fileid }: { fileid: string }) => {
      const playing = this.playing_;
      if (fileid !== playing?.film.getId()) return;
      // Another film may start while the fresh addresses are fetched; then they are dropped
      // instead of replacing it.
      void this.play_(playing, () => playing === this.playing_);
    });
    this.player_.on('report', ({ type, fileid }: { type: string; fileid?: string }) => {
      if (type === 'download' && fileid === this.playing_?.film.getId()) this.download_();
    });
  }

  play(wish: Playing): Promise<void> {
    const escape = untilEscape();
    this.wish_ = wish;
    // A later call replaces `wish_`, which makes this one unwanted without any cancelling.
    return this.play_(wish, () => wish === this.wish_ && !escape.aborted);
  }

  /** The window closes, as it would lie over the question for a folder. */
  private download_(): void {
    const { film, place } = this.playing_!;
    void this.player_.close();
    // The place is that of the opening, but whether it is still current is to be judged from the
    // moment of the download.
    const wish = { ...place, isCurrent: here().isCurrent };
    emitter.emit('operator:action', 'download', [film], wish);
  }

  private async play_(playing: Playing, isWanted: () => boolean): Promise<void> {
    try {
      const answer = await fetchPlayData(playing.film, playing.space);
      // Asked after the wait, as the wish may have changed during it. From here on the film counts
      // as playing, even before the player has answered.
      if (!isWanted()) return;
      this.playing_ = playing;
      const watermark = teamWatermark(playing.space.downloadContext.team_uin);
      await this.player_.play({ ...playRequest(playing.film, answer), watermark });
    } catch (error) {
      // A failure is told only to someone who still waits for the film, but an outdated view is
      // refreshed in either case.
      if (isWanted()) tellFailure(error, '播放失败，请重试');
      refreshIfOutdated(error, playing.place.mod);
    }
  }
}

async function fetchPlayData(film: FileNode, space: Space): Promise<DiskFileCloudPlayMsgRsp> {
  const context = space.addressContext?.() ?? {};
  // The command for playing takes no safe token.
  if (context.safe_token !== undefined) {
    // Puts the plain download address into the shape of the other answer, so `playRequest` can
    // treat both alike. There is no sharper version then.
    return { origin_video_play_info: await downloadUrlService.getSingleUrl(film, context) };
  }
  const drive = driveOf(space.downloadContext.team_uin);
  return drive.disk().checkCloudPlayFile(toFileItem(film), context.owner);
}

export function playRequest(film: FileNode, answer: DiskFileCloudPlayMsgRsp): VideoPlayRequest {
  const original = answer.origin_video_play_info;
  // Without a sharper version its address stays empty. With one, the direct address goes first and
  // the proxy's steps in when that is missing or empty. In `viptype` the higher rank is tested
  // first, so whoever has both gets 2.
  const sharp = answer.hd_video_exists ? answer.hd_video_play_info : undefined;
  return {
    uin: account.getUin(),
    highdefinition_url: sharp?.https_cos_path || sharp?.dl_proxy_https_cos_path || '',
    original_url: addressOf(original),
    fileid: film.getId(),
    folderkey: film.getPdirKey(),
    filename: film.getName(),
    createtime: film.getCreateTime(),
    modifytime: film.getModifyTime(),
    filesize: film.getSize(),
    viptype: store.getters['userInfo/superVip'] ? 2 : store.getters['userInfo/vip'] ? 1 : 0,
    cookie: `${original?.cookie_name ?? ''}=${original?.cookie_value ?? ''}`,
  };
}
