import type { ShareItem, ZyvoShareModifyMsgRsp } from '@protocol';
import type { FileNode } from '@shared/model/fileNode';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { inSameEvent, openDialog, tellFailure } from '@shared/ui';
import type { Place } from '@core/place';
import { shareOnce, showLink } from '../shareTurns';
import { ShareAuthLevel } from './shareAuthLevel';

interface TeamShareOptions {
  /** Where the user asked for it: the items or the link are that team's. */
  place: Place;
  /** Items over which a link is made. */
  fileNodes?: readonly FileNode[];
  /** Or a link that is there already: then all its settings are changed at once. */
  shareInfo?: ShareItem;
  /** The smallest level that may be offered. */
  topAuthLevel?: number;
  /** Hears of each change that the service has taken. */
  modifyCallback?: (answer: ZyvoShareModifyMsgRsp) => void;
}

export const teamShareDialog = {
  /** Settles when the dialog is closed. It never shows when no link could be made. */
  show(options: TeamShareOptions): Promise<void> {
    const { shareInfo, fileNodes = [] } = options;
    const keys = shareInfo ? [shareInfo.share_key ?? ''] : fileNodes.map((node) => node.getId());
    return shareOnce(keys, () => show(options));
  },
};

async function show(given: TeamShareOptions): Promise<void> {
  const { place, fileNodes = [], modifyCallback, ...options } = given;
  const service = shareServices.ofTeam(place.team!.getTeamUin());
  const { default: dialog } = await inSameEvent(import('./ZvTeamShareDialog.vue'));
  const shareAuthInfo = { authLevel: ShareAuthLevel.DOWNLOAD_READ };
  const shareInfo =
    options.shareInfo ??
    (await inSameEvent(service.shareDirFile({ fileNodes, shareAuthInfo })).catch((error: unknown) =>
      tellFailure(error, '分享失败'),
    ));
  if (!shareInfo) return;

  const topAuthLevel = options.topAuthLevel ?? shareInfo.top_auth_level;
  const properties = (close: () => void) => ({
    service,
    shareInfo,
    topAuthLevel,
    fileNodes,
    setting: Boolean(options.shareInfo),
    onModifydone: modifyCallback,
    onClose: () => close(),
  });
  const open = (mayCome: () => boolean) => openDialog(dialog, properties, { mayCome }).answer;
  await showLink(place, '分享记录', open);
}
