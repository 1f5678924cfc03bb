/*
 * Connects the appeal pages with their addresses. A GET of `/appeal` fills the form from the
 * query; the POST checks the fields, stores the appeal and leads on to the user's list. The
 * agreement is the one page here that asks for no membership.
 */
import type { ServiceCore, ServicePart } from '../part';
import { carryOutOnce } from '../site/carryOutOnce';
import { showMessage, showPage } from '../site/layout';
import { forDriveOwners, forMembers } from '../site/member';
import { pageRoads, sendOn } from '../site/visit';
import { agreement, appealForm, appealList, LONGEST_REASON } from './appealPages';
import { Appeals } from './appeals';

const MOST_APPEALS = 200;

/** The pages on which a user objects to a blocked file or to disabled sharing. */
export function startAppeals(core: ServiceCore): ServicePart {
  const appeals = new Appeals(core.store.database, () => core.now());
  // It names the files.
  const showAppeals = forDriveOwners((visit, { caller }) =>
    showPage(visit, '我的申诉', appealList(appeals.of(caller.uin))),
  );

  const roads = pageRoads(core, {
    'GET /appeal/service_agreement': (visit) => showPage(visit, '服务协议', agreement()),

    'GET /appeal': forMembers((visit) => {
      const { searchParams } = visit.url;
      // Without a `filename` the form names `其他` as its subject, so an appeal need not concern a
      // file.
      const [subject, file] = [searchParams.get('filename'), searchParams.get('file_id')];
      showPage(visit, '申诉', appealForm(subject ?? '', file ?? ''));
    }),

    'POST /appeal': forMembers(async (visit, member) => {
      const { form } = visit;
      const { uin } = member.caller;
      // A field that wasn't sent counts as empty. Trimming before the cut keeps leading blanks
      // from using up the allowed length.
      const field = (name: string, most: number) => (form.get(name) ?? '').trim().slice(0, most);
      const reason = field('reason', LONGEST_REASON);
      if (!reason) return showMessage(visit, 400, '请填写申诉理由');
      // `of` reads all of the user's appeals, so the 200th is still taken and the 201st refused.
      if (appeals.of(uin).length >= MOST_APPEALS) return showMessage(visit, 429, '申诉次数过多');
      const appeal = { subject: field('filename', 255), file: field('file_id', 64), reason };
      const next = await carryOutOnce(visit, member, () => {
        appeals.add(uin, appeal);
        return '/appeal/my_appeal';
      });
      sendOn(visit, next);
    }),

    'GET /appeal/my_appeal': showAppeals,
    'POST /appeal/my_appeal': showAppeals,
  });
  return { roads };
}
