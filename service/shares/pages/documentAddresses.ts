import type { ServerResponse } from 'node:http';
import { answerRedirect } from '../../pages/notices';
import type { ServiceCore } from '../../part';
import { sharePath } from '../shareItem';

/** `/<doc_key>` and `/office?share_key` lead to the document on its link's page, behind the password. */
export function forwardToDocument({ store }: ServiceCore, response: ServerResponse, url: URL) {
  const { pathname, searchParams } = url;
  const named = pathname === '/office' ? searchParams.get('share_key') : pathname.slice(1);
  if (!named || !/^[\da-f]{32}$/.test(named)) return false;
  const share = store.shares.byKey(named);
  const view = searchParams.get('fid') ?? (share && store.shares.files(share.id, 0, 1)[0]?.key);
  answerRedirect(response, sharePath({ key: named }, view ? { view } : {}));
  return true;
}
