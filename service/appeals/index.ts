import { readBody } from '../http/bodies';
import type { Roads } from '../http/roadTable';
import { requireBrowserActor } from '../pages/browserActor';
import { answerPage } from '../pages/html';
import { answerNotice, answerRedirect } from '../pages/notices';
import type { ServiceCore, ServicePart } from '../part';
import { agreement, appealForm, appealList, LONGEST_REASON } from './appealPages';
import { Appeals } from './appeals';

const LONGEST_FORM = 32 * 1024;
const MOST_APPEALS = 200;

/** The pages on which a user objects to a blocked file or to disabled sharing. */
export function startAppeals(core: ServiceCore): ServicePart {
  const appeals = new Appeals(core.store.database, () => core.now());

  const roads: Roads = {
    'GET /appeal/service_agreement': (_request, response) =>
      answerPage(response, 200, '服务协议', agreement()),

    'GET /appeal'(request, response, { searchParams }) {
      if (!requireBrowserActor(core, request, response)) return;
      const [subject, file] = [searchParams.get('filename'), searchParams.get('file_id')];
      answerPage(response, 200, '申诉', appealForm(subject ?? '', file ?? ''));
    },

    async 'POST /appeal'(request, response) {
      const uin = requireBrowserActor(core, request, response)?.caller.uin;
      if (!uin) return;
      const form = new URLSearchParams((await readBody(request, LONGEST_FORM)).toString());
      const field = (name: string, most: number) => (form.get(name) ?? '').trim().slice(0, most);
      const reason = field('reason', LONGEST_REASON);
      if (!reason) return answerNotice(response, 400, '请填写申诉理由');
      if (appeals.of(uin).length >= MOST_APPEALS)
        return answerNotice(response, 429, '申诉次数过多');
      const appeal = { subject: field('filename', 255), file: field('file_id', 64), reason };
      await core.store.commits.run(() => appeals.add(uin, appeal));
      answerRedirect(response, '/appeal/my_appeal');
    },

    'GET /appeal/my_appeal'(request, response) {
      const uin = requireBrowserActor(core, request, response)?.caller.uin;
      if (uin) answerPage(response, 200, '我的申诉', appealList(appeals.of(uin)));
    },
  };

  return { roads };
}
