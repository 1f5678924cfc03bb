import { findFile } from '../commands/access';
import { browserAccount } from '../pages/webSignIn';
import type { ServiceCore, ServicePart } from '../part';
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
    async handle(request, response, url) {
      if (request.method !== 'GET') return false;
      const visit = { request, response, url };
      const query = (name: string) => url.searchParams.get(name) ?? undefined;
      if (url.pathname.startsWith(ASSETS)) await sendAsset(response, url);
      else if (url.pathname === '/trans') await open(core, visit, query('fileId'));
      else if (url.pathname === '/office') await open(core, visit, query('fid'));
      else return false;
      return true;
    },
  };
}

async function open(core: ServiceCore, visit: Visit, fileId?: string) {
  const { store, rights } = core;
  const uin = browserAccount(core, visit.request);
  if (!uin) return showNotice(visit, 403, '登录已失效，请在客户端中重新打开');
  const caller = { uin, session: '', proof: {} };
  const file = findFile({ store, rights, caller }, 'read', fileId);
  if (!file) return showNotice(visit, 404, '文件不存在，或你没有查看权限');
  const watermark = store.teams.watermark(file.space, uin);
  const state = visit.url.searchParams.has('isNew') ? '已新建，请在客户端中编辑' : undefined;
  await showDocument(core, uin, { ...visit, watermark, state }, file);
}
