/*
 * Serves the form for making a team, carries out what was sent with it, and shows a greeting once
 * the team exists. A successful POST sends the browser on to the address that makeTeam returns,
 * while a Refusal brings the same form back with what was typed and the problem beside its field.
 * Both ways of showing the form go through showForm.
 */
import { resultCodes } from '@protocol';
import { isPhoneNumber } from '../outbox';
import { html } from '../site/html';
import { Refusal } from '../refusal';
import { showGreeting } from '../site/greeting';
import { carryOutOnce } from '../site/carryOutOnce';
import { problemLine, showPage } from '../site/layout';
import { forMembers, type Member } from '../site/member';
import { sendOn, type Routes, type Visit } from '../site/visit';
import { checkName } from '../store/names';

const MOST_OWN_TEAMS = 10;

/** The page on which somebody makes a team. It goes on to the team's own, so a reload makes no second one. */
export const newTeamRoutes: Routes = {
  'GET /team/new': forMembers((visit) => showForm(visit)),

  'POST /team/new': forMembers(async (visit, member) => {
    try {
      // The await inside the try is needed, or a Refusal from makeTeam would escape the catch
      // below.
      sendOn(visit, await carryOutOnce(visit, member, () => makeTeam(visit, member)));
    } catch (error) {
      // Other errors are no fault of the input and go on to the caller.
      if (!(error instanceof Refusal)) throw error;
      showForm(visit, error);
    }
  }),

  'GET /team/made/*': forMembers((visit, { store, account }) => {
    const team = store.teams.ofSpace(Number(visit.key));
    // A number without a team gives undefined here, so it leads back to the form just as somebody
    // else's team does.
    if (team?.owner !== account.uin) return sendOn(visit, '/team/new');
    showGreeting(visit, {
      title: team.name,
      lead: '团队已创建',
      detail: `${store.teams.count(team.space)} 位成员`,
      isDone: true,
      next: html`<p class="box block">回到客户端，即可邀请成员并分配文件夹权限</p>`,
    });
  }),
};

/**
 * The checks all come before teams.add, so a refusal leaves nothing stored. The first that fails
 * decides which problem the form shows.
 */
function makeTeam({ form }: Visit, { store, account }: Member): string {
  const name = form.get('name')?.trim() ?? '';
  const phone = form.get('phone')?.trim() ?? '';
  checkName(name);
  if (!isPhoneNumber(phone)) throw new Refusal(resultCodes.badPhoneNumber);
  // Teams in which the account is merely a member do not count: an owner of 9 who has joined 5
  // others may still make a tenth.
  const own = store.teams.ofMember(account.uin).filter(({ owner }) => owner === account.uin);
  if (own.length >= MOST_OWN_TEAMS) throw new Refusal(resultCodes.tooManyTeams);
  const { space } = store.teams.add(account.uin, name, phone);
  return `/team/made/${space}`;
}

function showForm(visit: Visit, problem?: Refusal): void {
  const typed = (name: string) => visit.form.get(name) ?? '';
  const text = problem?.message ?? '';
  // These two refusals go below the phone field, the last one, and any other goes below the name.
  // The focus follows: a bad phone number gives ['', 'autofocus'].
  const isAtEnd =
    problem?.code === resultCodes.badPhoneNumber || problem?.code === resultCodes.tooManyTeams;
  const [atName, atPhone] = isAtEnd ? ['', 'autofocus'] : ['autofocus', ''];
  const body = html`<form class="narrow" method="post">
    <h1>创建团队</h1>
    <p class="quiet">团队有自己的空间，成员按文件夹的权限一起工作</p>
    <label class="field">
      团队名称
      <input name="name" value="${typed('name')}" required ${atName} />
    </label>
    ${problemLine(isAtEnd ? '' : text)}
    <label class="field">
      创建人手机
      <input type="tel" name="phone" value="${typed('phone')}" required ${atPhone} />
    </label>
    ${problemLine(isAtEnd ? text : '')}
    <div class="stack"><button class="primary">创建</button></div>
  </form>`;
  showPage(visit, '创建团队', body, { status: problem ? 400 : 200 });
}
