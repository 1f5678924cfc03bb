/**
 * Documents as pages, framed by the client or in the browser. A reader turns office files and texts into
 * markup in which nothing runs; PDFs are drawn by the page's script, since frames have no plug-ins. A frame
 * shares its process with the window, which nobody's file may hold up: long texts come in pieces, of which
 * only those in view are laid out, and the pages of a PDF are drawn in a worker, and left out when they keep
 * it silent for too long.
 */
import { findFile } from '../commands/access';
import type { ServiceCore, ServicePart } from '../part';
import { forwardToDocument } from '../shares/pages/documentAddresses';
import { forDriveOwners } from '../site/member';
import { pageRoads, type Visit as SiteVisit } from '../site/visit';
import { ASSETS, sendAsset } from './assets';
import {
  answerViewerPage,
  CONTENT,
  isPlayed,
  showDocument,
  showNotice,
  showPicture,
  type Visit,
} from './showDocument';

export { answerViewerPage, CONTENT, isPlayed, showDocument, showNotice, showPicture, type Visit };

/** Documents in the user's browser: `/trans` and `/office`, for those who are signed in. */
export function startViewer(core: ServiceCore): ServicePart {
  const showOffice = showOwn('fid');
  const openOffice = (visit: SiteVisit) => {
    const { response, url } = visit;
    const shareKey = url.searchParams.get('share_key');
    return shareKey ? forwardToDocument(response, url, shareKey) : showOffice(visit);
  };
  return {
    roads: pageRoads(core, {
      [`GET ${ASSETS}**`]: ({ response, key }) => sendAsset(response, key),
      'GET /trans': showOwn('fileId'),
      'POST /trans': showOwn('fileId'),
      'GET /office': openOffice,
      'POST /office': openOffice,
    }),
  };
}

/** The document that this field of the query names. */
const showOwn = (field: string) =>
  forDriveOwners(async (visit, member) => {
    const file = findFile(member, 'read', visit.url.searchParams.get(field) ?? undefined);
    if (!file) return showNotice(visit, 404, '文件不存在，或你没有查看权限');
    const { uin } = member.caller;
    const watermark = member.store.teams.watermark(file.space, uin);
    const state = visit.url.searchParams.has('isNew') ? '已新建，请在客户端中编辑' : undefined;
    await showDocument(visit.core, uin, { ...visit, watermark, state }, file);
  });
