import { emitter } from '@core/emitter';
import { isShown } from '@core/place';
import { store } from '@core/store';
import type { TeamNode } from '@features/team';
import { showView } from '@operations/showView';
import { serviceAddress } from '@shared/base/serviceAddress';
import { tellFailure, type Leads } from '@shared/ui';

const recycle = { alias: 'recycle', path: '/disk/recycle', name: '回收站' };
const teamRecycle = { alias: 'teamRecycle', path: '/team/recycle', name: '回收站' };
const safebox = { alias: 'safebox', path: '/disk/safebox', name: '保险箱' };

const isInTeam = () => store.state.control.diskMode === 'team';
const leadTo = (name: string, view: typeof recycle) =>
  isShown(view.alias)
    ? undefined
    : {
        name,
        go: () => showView(view, () => {}),
        onArrival: (tell: () => void) => void emitter.once(`module:${view.alias}:active`, tell),
      };

/** The team may have been left by the time somebody goes there. */
function leadToTeamBin(team: TeamNode | undefined) {
  const lead = leadTo('清理回收站', teamRecycle);
  const isInThis = () => isInTeam() && store.state.team.curTeamNode === team;
  return (
    lead && {
      ...lead,
      go() {
        if (!isInThis()) void store.dispatch('team/switchTeam', team);
        lead.go();
      },
      onArrival: (tell: () => void) => lead.onArrival(() => isInThis() && tell()),
    }
  );
}

/** How this window takes the user to where they can do something about a refusal. */
export const leads: Leads = {
  // What another space's bin holds is not in the way, and emptying it can't be undone.
  recycleBin: () => (isInTeam() ? undefined : leadTo('清理回收站', recycle)),
  teamRecycleBin(teamUin) {
    const { curTeamNode, teamList } = store.state.team;
    const refusing = teamList.find((team) => team.getTeamUin() === teamUin);
    return refusing || isInTeam() ? leadToTeamBin(refusing ?? curTeamNode) : undefined;
  },
  safebox: () => leadTo('打开保险箱', safebox),
  appeal: () => ({
    name: '申诉',
    go: () => store.commit('control/goLink', serviceAddress('/appeal')),
  }),
  /** A frozen account still works in its teams, and the notice would cover them. */
  account: () =>
    isInTeam()
      ? undefined
      : {
          name: '查看详情',
          opensItself: true,
          go: () => void store.dispatch('userInfo/showRestriction').catch(tellFailure),
        },
};
