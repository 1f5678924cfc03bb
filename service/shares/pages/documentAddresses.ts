import type { ServerResponse } from 'node:http';
import { HttpError } from '../../http/bodies';
import { answerRedirect } from '../../site/visit';
import { sharePath } from '../shareItem';

/** `/<doc_key>` and `/office?share_key` lead to the document on its link's page, behind the password. */
export function forwardToDocument(response: ServerResponse, { searchParams }: URL, key: string) {
  if (!/^[\da-f]{32}$/.test(key)) throw new HttpError(404, 'There is nothing here');
  answerRedirect(response, sharePath({ key }, { view: searchParams.get('fid') ?? '' }));
}
