/*
 * Plays the video a web link names, reporting the stages on the way. Keys of the user's own file
 * play at once; a share plays directly or, where the service's configuration says so, from a copy
 * in the user's drive. If no copy is known, the share is saved first and playing resumes in the
 * finish callback. The configuration is kept in module variables, so one successful reading serves
 * later links too.
 */
import { emitter } from '@core/emitter';
import { here, type Place } from '@core/place';
import { openShared } from '@features/share';
import { namespace } from '@shared/base/console';
import { failureText } from '@shared/base/failureText';
import { report } from '@shared/base/report';
import { bridge } from '@shared/bridge';
import { FileNode } from '@shared/model/fileNode';
import { asWish } from '@shared/requests/asked';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { zvToast } from '@shared/ui';
import { tellUnlessGivenUp, type SavedShare } from '../share';
import { reportUse } from './reportUse';

/** The query of a link. `uin` is the account that is signed in on the web page. */
type PlayWish = Partial<Record<'uin' | 'pDirKey' | 'fileId' | 'shareKey' | 'sharePwd', string>>;
type Stage = 'login_different' | 'login_same' | 'already_stored' | 'store_finish' | 'play_start';

const EVENT = 'zyvo_videojump_pcweb';
const logger = namespace('externalPlayVideo');
let isCloudConfigLoaded = false;
let needSaveCloud = false;

/** Plays a video of the user's, or one of a share: straight, or from a saved copy where the service wants that. */
export async function externalPlayVideo(wish: PlayWish): Promise<void> {
  const { uin, pDirKey, fileId, shareKey = '', sharePwd } = wish;
  const place = { ...here(), mod: 'disk' };
  // A link without uin counts as the same login.
  reportStage(uin && uin !== String(bridge().loginInfo.uin) ? 'login_different' : 'login_same');
  // A share key takes precedence: with one present, the two file keys describe a video inside the
  // share.
  if (pDirKey && fileId && !shareKey) {
    reportStage('already_stored');
    return playOwn({ pdir_key: pDirKey, file_id: fileId }, place);
  }
  // A failed reading is logged and leaves both flags false, so this link plays directly from the
  // share and the next one asks again.
  if (!isCloudConfigLoaded) await readCloudConfig().catch(logFailure);
  if (needSaveCloud) await saveAndPlay(place, shareKey, sharePwd);
  else await playFromShare({ ...wish, shareKey }).catch(tellUnlessGivenUp);
}

async function readCloudConfig(): Promise<void> {
  const items = (await diskServices('PERSON').fetchCloudConfig()).key_value_info?.items;
  if (!items) return;
  needSaveCloud = items.some(({ key, value }) => key === 'VideoJumpSaveShare' && value === '1');
  isCloudConfigLoaded = true;
}

async function playFromShare(wish: PlayWish & { shareKey: string }): Promise<void> {
  const { shareKey, fileId, pDirKey } = wish;
  const { fileList, pwd: sharePwd } = await openShared(shareKey, wish.sharePwd);
  // The list holds only the share's top; a video in one of its folders is known by its two keys.
  const liesBelow = fileId && pDirKey && pDirKey !== fileList[0]?.getPdirKey();
  // Tries the named file, then a node made of the two keys, then the first entry. With top folder
  // "top", the keys "deep" and "below" make a new node, while an unknown id with "top" plays the
  // first file.
  const film =
    fileList.find((node) => node.getId() === fileId) ??
    (liesBelow ? new FileNode({ file_id: fileId, pdir_key: pDirKey }) : fileList[0]);
  if (!film) return void zvToast.error('获取播放链接失败！');
  reportStage('play_start');
  emitter.emit('operator:action', 'playShared', {
    payload: { shareKey, sharePwd, fileId: film.getId(), pDirKey: film.getPdirKey() },
  });
}

async function saveAndPlay(place: Place, shareKey: string, sharePwd?: string): Promise<void> {
  // A failed lookup gives undefined, as when there is no copy, and so leads to saving.
  const copy = await savedCopy(shareKey).catch(logFailure);
  if (copy) {
    reportStage('already_stored');
    return playOwn(copy, place);
  }
  emitter.emit('operator:action', 'saveShared', {
    payload: { shareKey, sharePwd },
    // The copying may have taken minutes.
    finish: (saved: SavedShare) => void asWish(() => playSaved(saved, place)).catch(logFailure),
  });
}

async function playSaved(saved: SavedShare, place: Place): Promise<void> {
  const { isMyShare, fileList, shareKey } = saved;
  const [first] = fileList;
  // Only the first saved item counts; if it is no video, nothing is played.
  if (!first?.isVideo()) return;
  // For the user's own share, the listed keys already point into the drive, so no copy is looked
  // up.
  if (isMyShare) {
    return playOwn({ pdir_key: first.getPdirKey(), file_id: first.getId() }, place);
  }
  const copy = await savedCopy(shareKey);
  reportStage('store_finish');
  if (copy) await playOwn(copy, place);
  else logger.error('the service knows no saved copy');
}

/**
 * Gives the keys of the copy just when both are present; a record with one of them counts as none.
 */
async function savedCopy(shareKey: string) {
  const { file } = await diskServices('PERSON').fetchShareRecord(shareKey);
  const { pdir_key, file_id } = file ?? {};
  return pdir_key && file_id ? { pdir_key, file_id } : undefined;
}

async function playOwn(keys: { pdir_key: string; file_id: string }, place: Place): Promise<void> {
  const details = await diskServices('PERSON')
    .fetchFileInfo([new FileNode(keys)])
    .catch(logFailure);
  // The service's details override the bare keys. If fetching them failed, the node has the keys
  // alone and playing goes on.
  const node = new FileNode({ ...keys, ...details?.file_list?.[0] });
  // Without a filename the type cannot be told, and the node is marked as a video because this
  // path serves nothing else.
  if (node.getType() === 'nor') node._type = 'video';
  reportStage('play_start');
  emitter.emit('operator:action', 'location', node, place);
  emitter.emit('operator:action', 'preview', node, place);
}

function reportStage(stage: Stage): void {
  report.beacon(EVENT, { stage });
  reportUse(EVENT, { common_ext: JSON.stringify({ stage }) });
}

/**
 * Returns undefined on purpose, so a caller that uses it in catch goes on as if there had been no
 * answer.
 */
function logFailure(failure: unknown): undefined {
  logger.error(failureText(failure));
}
