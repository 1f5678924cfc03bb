/*
 * Remembers which team and group the member page shows and carries out changes to them, while the
 * members and groups themselves live in the TeamNode. Removals and changes of level first go
 * through ask, then to the service, and reach the node once the service has agreed. When such a
 * change is refused, tellChange reads the members again, so the page catches up with what others
 * did. Actions take team and group from the state before they wait, because the user may have
 * moved on by the time an answer comes.
 */
import { reactive } from 'vue';
import { shownName } from '@shared/base/shownName';
import { teamAuth } from '@shared/model/teamAuth';
import { choose } from '@shared/requests/choose';
import { heldMailText } from '@shared/requests/teamMailService';
import {
  inSameEvent,
  openDialog,
  tellFailure,
  zvConfirm,
  zvLimit,
  zvToast,
  type Position,
} from '@shared/ui';
import { defineModule } from '@core/defineModule';
import { here, startLeading } from '@core/place';
import { store } from '@core/store';
import {
  addTeamMembers,
  requestsFor,
  TeamGroup,
  type TeamMember,
  type TeamNode,
} from '@features/team';
import { activatedAs, showAreaMenu, tellOutcome } from '../recipe';
import { freeGroupName } from './freeGroupName';
import TeamInviteDialog, { type InviteSettings } from './TeamInviteDialog.vue';

declare module '@core/store' {
  interface ViewModules {
    teamMember: typeof teamMemberModule;
  }
}

interface TeamMemberState {
  modAlias: string;
  curTeamNode: TeamNode | undefined;
  /** The group whose members are shown. */
  curGroup: TeamGroup | undefined;
}

interface Invitation {
  invite_key?: string;
  invite_url?: string;
}

/**
 * mayLead is made when the user asks for the invitation and travels with it until the dialog is to
 * open.
 */
interface InviteBoxOptions {
  team: TeamNode;
  invitation: Invitation;
  mayLead: () => boolean;
}

const BY_LINK = 0;
const BY_MAIL = 1;
/**
 * 86400 seconds are 24 hours. The object is shared by all invitations, so it is copied before
 * anything writes to settings.
 */
const FIRST_SETTINGS: InviteSettings = { needReview: false, expiredTime: 86400 };

/** The one before may still be on its way to the service. */
let lastNewGroup = 0;

/** The members and groups of the current team. An answer changes the team that it was asked for. */
export const teamMemberModule = defineModule({
  state: (): TeamMemberState => ({
    modAlias: 'teamMember',
    curTeamNode: undefined,
    curGroup: undefined,
  }),

  getters: {
    activated: activatedAs('teamMember'),

    /** The user may change members and groups. */
    isAdministrator({ curTeamNode }): boolean {
      const member = store.getters['team/curMember'];
      // Without a current member, the rights that the team node itself carries decide.
      if (!member) return curTeamNode?.hasTeamAuth('TEAM_MANAGE') ?? false;
      return member.isCreater() || member.isTeamManager();
    },

    menuItems: (_state, { isAdministrator }: { isAdministrator: boolean }) => [
      { name: '刷新', method: 'refresh' },
      ...(isAdministrator
        ? [
            { name: '创建群组', method: 'createGroup' },
            { name: '邀请成员', method: 'inviteMember' },
          ]
        : []),
    ],
  },

  mutations: {
    setCurTeamNode(state, team: TeamNode) {
      state.curTeamNode = team;
      // A group of the team before would not belong to the new one, so the choice goes back to the
      // group of all members.
      state.curGroup = team.getGroupAll();
    },
    setCurGroup(state, group: TeamGroup) {
      state.curGroup = group;
    },
  },

  actions: {
    teamSwitch({ commit }, team: TeamNode) {
      commit('setCurTeamNode', team);
    },
    catchUp(): Promise<void> {
      return this.root.dispatch('team/catchUpMembers');
    },

    // Adds a draft on this side only; the service hears of it when confirmCreateGroup sends the
    // name.
    createGroup({ state: { curTeamNode: team } }) {
      if (!team) return;
      const member_group_name = freeGroupName(team.getGroups().map((group) => group.getName()));
      // Ids count down, -1 for the first draft and -2 for the next, so drafts that exist at the
      // same time never share one.
      lastNewGroup -= 1;
      const record = { member_group_id: lastNewGroup, member_group_name, tempcreate: true };
      team.addGroup(new TeamGroup(record));
    },

    /** Without a name the new group is dropped. With a bad one it stays where it is. */
    async confirmCreateGroup({ state: { curTeamNode: team } }, group: TeamGroup) {
      if (!team) return;
      const groupName = group.getTempname();
      if (!groupName) return team.removeGroup(group);
      if (!isNameFit(group)) return;
      const request = requestsFor(team)
        .createGroup({ groupName })
        .then(({ member_group_info }) => {
          // The draft has a made-up id, so it is replaced by the service's record with the real
          // one instead of being renamed.
          team.removeGroup(group);
          team.formatMemberGroupInfo({ member_group_info_list: [member_group_info!] });
        });
      const isDone = await tellOutcome(request, '创建成功');
      // Another manager may have taken the name. The field doesn't wait for their group to show.
      if (!isDone) void this.dispatch('catchUp');
    },

    /** Answers whether the naming is over; so does that of a member. */
    async confirmRenameGroup({ state: { curTeamNode: team } }, group: TeamGroup) {
      // Read before the wait: endRenaming empties the typed name, which may happen while the
      // request is on its way.
      const groupName = group.getTempname();
      if (!team || !groupName) return false;
      if (groupName === group.getName()) return true;
      const request = requestsFor(team).renameGroup({ groupId: group.getId(), groupName });
      if (await tellOutcome(request, '重命名成功')) group.setName(groupName);
      // True after a refusal, too: the failure has been told, and the group keeps its old name.
      return true;
    },

    removeGroup({ state }, group: TeamGroup) {
      // Taken before the question is shown, so the answer to it applies to this team even if
      // another is current by then.
      const team = state.curTeamNode!;
      ask('删除群组', '确定要删除该群组吗？', group.getName(), async () => {
        const request = requestsFor(team).removeGroup({ groupId: group.getId() });
        if (await tellChange(request, '删除成功')) team.removeGroup(group);
      });
    },

    setAdmin({ state }, member: TeamMember) {
      const team = state.curTeamNode!;
      ask('设置管理员', `确定要把${zvLimit(member.getName())}设置为管理员吗？`, '', () =>
        changeLevel(team, member, teamAuth.TEAM_MANAGE, '设置管理员成功'),
      );
    },

    cancelAdmin({ state }, member: TeamMember) {
      const team = state.curTeamNode!;
      // The member goes to the COPY_MOVE level, not back to one held before becoming a manager,
      // which isn't kept.
      ask('取消管理员', `确定要取消${zvLimit(member.getName())}管理员吗？`, '', () =>
        changeLevel(team, member, teamAuth.COPY_MOVE, '取消管理员成功'),
      );
    },

    moveOutGroup({ state }, member: TeamMember) {
      // Both are held from here on: a group chosen while the question or the request is open must
      // not become the one that the member leaves.
      const { curTeamNode: team, curGroup: group } = state;
      const who = `${member.getName()}，群组：${group!.getName()}`;
      ask('移出群组', '确定要移出该群组吗？', who, async () => {
        const change = { groupId: group!.getId(), memberUinList: [member.getUin()] };
        const request = requestsFor(team!).removeGroupMember(change);
        // The node isn't changed by hand here; the new read of the members shows who is left in
        // the group.
        if (await tellChange(request, '移出成功')) await this.dispatch('catchUp');
      });
    },

    moveOutTeam({ state }, member: TeamMember) {
      const team = state.curTeamNode!;
      ask('移出团队', '确定要移出团队吗？', member.getName(), async () => {
        const request = requestsFor(team).removeMember({ memberUinList: [member.getUin()] });
        // On a refusal tellChange has already read the members again, so there is nothing left to
        // do.
        if (!(await tellChange(request, '移出成功'))) return;
        team.removeMember(member);
        // The service tells when an invitation has ended by it.
        void this.root.dispatch('team/loadUreadNoticeCount');
      });
    },

    async confirmRenameMember({ state: { curTeamNode: team } }, member: TeamMember) {
      const name = member.getTempname();
      // An unchanged name ends the naming without a request, and before the check, so a name that
      // was there already is never faulted.
      if (name === member.getName()) return true;
      // False keeps the field open, so the user can correct the name that the toast complains
      // about.
      if (!team || !isNameFit(member)) return false;
      const request = requestsFor(team).modifyMember({ uin: member.getUin(), name });
      if (await tellOutcome(request, '重命名成功')) member.setName(name);
      return true;
    },

    async inviteMember({ state: { curTeamNode: team } }) {
      // Made before the request, so it relates to the place where the user asked and not to where
      // they are when the answer comes.
      const mayLead = startLeading(here(), '邀请成员');
      // The invitation is made with the very settings that the dialog starts from, so
      // showInviteBox can take them as what the service holds.
      const settings = { ...FIRST_SETTINGS, inviteType: BY_LINK };
      try {
        const invitation = await inSameEvent(requestsFor(team!).createTeamInvite(settings));
        await this.dispatch('showInviteBox', { team: team!, invitation, mayLead });
      } catch (error) {
        tellFailure(error);
      }
    },

    showInviteBox(_context, { team, invitation, mayLead }: InviteBoxOptions) {
      const { invite_key = '', invite_url = '' } = invitation;
      const { max_member_num = 0 } = team.getTeamData();
      const service = requestsFor(team);
      // The dialog draws from this reactive copy, so a choice shows as soon as it is written here.
      const settings = reactive({ ...FIRST_SETTINGS });
      // The settings that the service last accepted; a new choice starts from them.
      let held = FIRST_SETTINGS;
      const properties = (close: () => void) => ({
        inviteUrl: invite_url,
        inviteNum: Math.max(max_member_num - team.getMemberCount(), 0),
        settings,
        onModifyInivte(wish: InviteSettings) {
          const request = choose({
            of: invite_key,
            from: held,
            to: wish,
            show: (shown) => void Object.assign(settings, shown),
            async send(chosen) {
              // Both settings go along each time, not just the one that was changed.
              const change = { ...chosen, inviteKey: invite_key, inviteType: BY_LINK };
              await service.modifyTeamInvite(change);
              // Reached only when the service has agreed; after a refusal held keeps the earlier
              // settings.
              held = chosen;
            },
          });
          void tellOutcome(request, '修改邀请成功');
        },
        // The dialog closes only when the mails have gone out. When they are held or the request
        // fails, it stays open with the list.
        async onSendMail(mailList: string[]) {
          try {
            const { is_held } = await service.createTeamInvite({ inviteType: BY_MAIL, mailList });
            if (is_held) return zvToast.warn(heldMailText('在“链接邀请”中'));
          } catch (error) {
            return tellFailure(error);
          }
          zvToast.ok('发送邀请成功');
          close();
        },
        onClose: () => close(),
      });
      openDialog(TeamInviteDialog, properties, { mayCome: mayLead });
    },

    async addMember({ state }) {
      const { curTeamNode: team, curGroup: group } = state;
      // Getters rather than fixed lists: each read asks the node, so whoever has left the team
      // meanwhile drops out of the open choice.
      const choices = {
        get memberList() {
          return team!.getMembers();
        },
        get disableMemberList() {
          return group!.getMembers();
        },
      };
      await addTeamMembers(choices, async (_groups, members) => {
        const memberUinList = members.map((member) => member.getUin());
        const change = { groupId: group!.getId(), memberUinList };
        // After a refusal this waits until the members and groups have been read again, which the
        // look for the group below depends on.
        const isDone = await tellChange(requestsFor(team!).addGroupMember(change), '添加成员成功');
        if (isDone) void this.dispatch('catchUp');
        // Nobody can be added any more once another manager has deleted the group.
        return isDone || !team!.getGroups().some((each) => each.getId() === group!.getId());
      });
    },

    showEmptyContextMenu({ state }, position: Position) {
      showAreaMenu(state.modAlias, store.getters['teamMember/menuItems'] ?? [], position);
    },

    async refresh({ state: { curTeamNode: team }, commit }) {
      if (!team) return;
      // Empties the groups first, so the load starts from nothing, unlike catchUp, which keeps the
      // members in view.
      team.removeAllGroupMember();
      commit('setCurGroup', team.getGroupAll());
      await this.root.dispatch('team/loadAllMemberGroup');
    },

    async retryLoad() {
      await this.dispatch('refresh');
    },
  },
});

/** `who`: the name that the question is about, where it doesn't say it. */
function ask(title: string, msg: string, who: string, ok: () => Promise<void>): void {
  zvConfirm.alert({ title, msg, desc: shownName(who), ok });
}

/** What others have changed meanwhile may be why it was refused, and shows then. */
async function tellChange(request: Promise<unknown>, success: string): Promise<boolean> {
  const isDone = await tellOutcome(request, success);
  // Awaited, so that a caller who gets false already sees the current members and groups.
  if (!isDone) await store.dispatch('team/catchUpMembers');
  return isDone;
}

async function changeLevel(team: TeamNode, member: TeamMember, authLevel: number, success: string) {
  const request = requestsFor(team).modifyMember({ uin: member.getUin(), authLevel });
  // After a refusal the level stays as it is, apart from what the new read of the members has
  // brought.
  if (!(await tellChange(request, success))) return;
  member.setAuthLevel(authLevel);
  // The user's own level decides what the window offers.
  if (member === store.getters['team/curMember']) void store.dispatch('team/catchUp');
}

/**
 * checkTempname gives the fault as a text, or something falsy for a good name. The fault is told
 * here, so callers just stop.
 */
function isNameFit(entry: TeamGroup | TeamMember): boolean {
  const fault = entry.checkTempname();
  if (fault) zvToast.error(zvLimit(fault));
  return !fault;
}

/** What others have done to it meanwhile shows now. */
export function endRenaming(entry: TeamGroup | TeamMember): void {
  entry.setRenaming(false);
  // Clears the typed name for the next time. A confirm action still waiting is unaffected, as it
  // has already read its name.
  entry.setTempname('');
  void store.dispatch('team/catchUpMembers');
}
