import type { ServerResponse } from 'node:http';
import { HttpError } from '../../http/bodies';
import { answerRedirect } from '../../pages/notices';
import type { ServiceCore } from '../../part';
import { sharePath } from '../shareItem';

/** `/<doc_key>` and `/office?share_key` lead to the document on its link's page, behind the password. */
export function forwardToDocument(
  { store }: ServiceCore,
  response: ServerResponse,
  { searchParams }: URL,
  key: string,
): void {
  if (!/^[\da-f]{32}$/.test(key)) throw new HttpError(404, 'There is nothing here');
  const share = store.shares.byKey(key);
  const view = searchParams.get('fid') ?? (share && store.shares.files(share.id, 0, 1)[0]?.key);
  answerRedirect(response, sharePath({ key }, view ? { view } : {}));
}
