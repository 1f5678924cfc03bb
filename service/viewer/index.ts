import { findFile } from '../commands/access';
import { browserAccount } from '../pages/webSignIn';
import type { ServiceCore, ServicePart } from '../part';
import { ASSETS, sendAsset } from './assets';
import { answerViewerPage, showDocument, showNotice, type Visit } from './showDocument';

export { answerViewerPage, showDocument, showNotice, type Visit };

const NOBODY = 0;

/** Documents in the user's browser: `/trans` for those who are signed in, `/office` by a share's key. */
export function startViewer(core: ServiceCore): ServicePart {
  return {
    async handle(request, response, url) {
      if (request.method !== 'GET') return false;
      const visit = { request, response, url };
      const query = (name: string) => url.searchParams.get(name) ?? undefined;
      if (url.pathname.startsWith(ASSETS)) await sendAsset(response, url);
      else if (url.pathname === '/trans') await open(core, visit, query('fileId'));
      else if (url.pathname === '/office')
        await open(core, visit, query('fid'), query('share_key'));
      else return false;
      return true;
    },
  };
}

async function open(core: ServiceCore, visit: Visit, fileId?: string, shareKey?: string) {
  const { store, rights } = core;
  const uin = browserAccount(core, visit.request);
  if (!uin && !shareKey) return showNotice(visit, 403, '登录已失效，请在客户端中重新打开');
  const caller = { uin: uin ?? NOBODY, session: '', proof: { shareKey } };
  const file = findFile({ store, rights, caller }, 'read', fileId);
  if (!file) return showNotice(visit, 404, '文件不存在，或你没有查看权限');
  await showDocument(core, visit, file);
}
