import { findFile } from '../commands/access';
import { browserAccount } from '../pages/webSignIn';
import type { ServiceCore, ServicePart } from '../part';
import { forwardToDocument } from '../shares/pages/documentAddresses';
import { pageRoads, type Visit as SiteVisit } from '../site/visit';
import { ASSETS, sendAsset } from './assets';
import {
  answerViewerPage,
  CONTENT,
  showDocument,
  showNotice,
  showPicture,
  type Visit,
} from './showDocument';

export { answerViewerPage, CONTENT, showDocument, showNotice, showPicture, type Visit };

/** Documents in the user's browser: `/trans` and `/office`, for those who are signed in. */
export function startViewer(core: ServiceCore): ServicePart {
  return {
    roads: {
      [`GET ${ASSETS}**`]: (_request, response, _url, name) => sendAsset(response, name),
      ...pageRoads(core, {
        'GET /trans': (visit) => open(visit, visit.url.searchParams.get('fileId')),
        'GET /office'(visit) {
          const { response, url } = visit;
          const shareKey = url.searchParams.get('share_key');
          if (shareKey) return forwardToDocument(core, response, url, shareKey);
          return open(visit, url.searchParams.get('fid'));
        },
      }),
    },
  };
}

async function open(visit: SiteVisit, fileId: string | null) {
  const { store, rights } = visit.core;
  const uin = browserAccount(visit.core, visit.request);
  if (!uin) return showNotice(visit, 403, '登录已失效，请在客户端中重新打开');
  const caller = { uin, session: '', proof: {} };
  const file = findFile({ store, rights, caller }, 'read', fileId ?? undefined);
  if (!file) return showNotice(visit, 404, '文件不存在，或你没有查看权限');
  const watermark = store.teams.watermark(file.space, uin);
  const state = visit.url.searchParams.has('isNew') ? '已新建，请在客户端中编辑' : undefined;
  await showDocument(visit.core, uin, { ...visit, watermark, state }, file);
}
