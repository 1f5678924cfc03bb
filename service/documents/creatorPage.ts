import { DocumentGroup } from '@base/fileKinds';
import { Refusal } from '../refusal';
import { html } from '../site/html';
import { showMessage, showOutcome } from '../site/layout';
import type { Member } from '../site/member';
import { isOpenedByClient } from '../site/signInJumps';
import { sendOn, type Visit } from '../site/visit';
import type { DriveFile } from '../store/files';
import type { DocumentEnding } from './emptyDocuments';
import { makeDocument } from './makeDocument';

const kinds = new Map<string | null, [DocumentEnding, name: string, group?: number]>([
  ['mdoc', ['docx', '新建文档', DocumentGroup.onlineText]],
  ['doc', ['docx', '新建文档']],
  ['mxls', ['xlsx', '新建表格', DocumentGroup.onlineSheet]],
  ['xls', ['xlsx', '新建表格']],
  ['ppt', ['pptx', '新建演示文稿']],
]);

/** What was made for a browser that had broken off by then: its user loads the page anew. */
export type UnseenDocuments = Map<string, { file: Promise<DriveFile> }>;

const ASKS_AGAIN_WITHIN = 10_000;

/**
 * `/create`: makes the document and goes on to its page, so that a reload makes no second one. Any page or mail
 * could lead here, so it takes the client or a button.
 */
export async function showCreator(
  visit: Visit,
  actor: Member,
  unseen: UnseenDocuments,
): Promise<void> {
  const { core, request, response, url } = visit;
  const { search, searchParams } = url;
  if (response.destroyed) return;
  const kind = kinds.get(searchParams.get('type'));
  if (!kind) return showMessage(visit, 400, '无法新建该文档');
  const [ending, name, group] = kind;
  const pdirKey = searchParams.get('pdirKey') ?? '';
  const wish = `${actor.caller.uin} ${search}`;
  const earlier = unseen.get(wish)?.file;
  if (!earlier && request.method !== 'POST' && !isOpenedByClient(visit, actor.caller.uin)) {
    const next = html`<form class="stack block" method="post">
      <button class="primary">新建</button>
    </form>`;
    return showOutcome(visit, { status: 200, mark: 'busy', text: name, next });
  }
  const sort = (made: DriveFile) => group && core.store.libraries.setGroup(made, group);
  const file = earlier ?? makeDocument(core, actor, ending, pdirKey, name, sort);
  unseen.delete(wish);
  response.once('close', () => {
    if (response.writableFinished) return;
    const latest = { file };
    unseen.set(wish, latest);
    const forget = () => unseen.get(wish) === latest && unseen.delete(wish);
    setTimeout(forget, ASKS_AGAIN_WITHIN).unref();
  });
  try {
    const query = new URLSearchParams({ fileId: (await file).key, pdirKey, isNew: '1' });
    sendOn(visit, `/trans?${query}`);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    showMessage(visit, 409, `新建失败：${error.message}`);
  }
}
