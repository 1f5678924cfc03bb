import { shallowReactive } from 'vue';
import type { TeamData, TeamGroupItem, TeamItem, TeamMemberItem } from '@protocol';
import { watermarkText } from '@protocol/watermarkText';
import { FileNode } from '@shared/model/fileNode';
import { TeamGroup } from './teamGroup';
import { TeamMember } from './teamMember';

const DAY = 24 * 60 * 60 * 1000;
const ALL_MEMBERS = 0;
const NO_GROUP = 1;

interface MemberAnswer {
  team_member_info_list?: TeamMemberItem[];
  member_group_info_list?: TeamGroupItem[];
}

/**
 * A team space: the root folder of its files and the holder of its members and groups. It carries
 * the user's level in the team, so its rights are those that the user has everywhere.
 */
export class TeamNode extends FileNode {
  private readonly record: TeamItem;
  private readonly teamData: TeamData;
  private readonly members = shallowReactive(new Map<string, TeamMember>());
  private readonly groups = shallowReactive(new Map<string, TeamGroup>());
  private allMembers = new TeamGroup({
    member_group_id: ALL_MEMBERS,
    member_group_name: '全部成员',
  });
  private readonly withoutGroup = new TeamGroup({
    member_group_id: NO_GROUP,
    member_group_name: '无群组成员',
  });
  private readonly nearExpiredDay: number;
  private readonly expiredDay: number;

  constructor(record: TeamItem) {
    super({ ...record, dir_name: record.team_data?.team_name ?? record.team_name });
    this.record = record;
    this.teamData = shallowReactive(record.team_data ?? {});
    const left = daysUntil(record.team_data?.expired_time);
    this.nearExpiredDay = left > 0 && left <= 30 ? left : 0;
    this.expiredDay = Math.max(-left, 0);
  }

  getTeamUin(): number {
    return this.record.team_uin ?? 0;
  }
  getTeamName(): string {
    return this.record.team_name ?? '';
  }
  getManagerUin(): number | undefined {
    return this.record.manager_uin;
  }
  getManagerName(): string {
    return this.record.manager_name ?? '';
  }
  /** Reactive: who shows the team sees each change. */
  getTeamData(): TeamData {
    return this.teamData;
  }
  setTeamData<Key extends keyof TeamData>(key: Key, value: TeamData[Key]): void {
    this.teamData[key] = value;
  }
  /** Takes over what a newer record of the same team says. */
  setRecord(record: TeamItem): void {
    Object.assign(this.record, record);
    Object.assign(this.teamData, record.team_data);
    this.setName(record.team_data?.team_name ?? record.team_name ?? this.getName());
    if (record.zyvo_team_dir_info) this.setTeamInfo(record.zyvo_team_dir_info);
  }
  hasSetWatermarkAuth(): boolean {
    return Boolean(this.record.can_change_watermark);
  }
  /** What lies over all that the member looks at; none where the team doesn't want that. */
  getWatermark(uin: number | string): string | undefined {
    if (!this.teamData.view_watermark_flag) return undefined;
    return watermarkText(this.getMember(uin)?.getName() ?? this.record.record_name ?? '', uin);
  }
  /** Days until its plan ends when 30 or fewer are left, else 0. */
  getNearExpiredDay(): number {
    return this.nearExpiredDay;
  }
  /** Days since its plan ended; 0 while it runs. */
  getExpiredDay(): number {
    return this.expiredDay;
  }

  /** Adds the groups and members that it doesn't hold yet. */
  formatMemberGroupInfo(answer: MemberAnswer): void {
    for (const record of answer.member_group_info_list ?? []) {
      const group = new TeamGroup(record);
      if (!this.addGroup(group)) continue;
      if (group.getId() === ALL_MEMBERS) this.allMembers = group;
    }
    for (const record of answer.team_member_info_list ?? []) this.addMember(new TeamMember(record));
  }
  /**
   * Adds who has come, and takes away who is gone, and so with groups. Whoever stays is the same object
   * as before, with the name, level and groups of now. News of one whose name is being typed comes later.
   */
  updateMembers(answer: MemberAnswer): void {
    this.updateGroups(answer.member_group_info_list);
    const records = new Map(answer.team_member_info_list?.map((each) => [each.member_uin, each]));
    for (const member of this.getMembers()) {
      if (member.isRenaming()) continue;
      const record = records.get(member.getUin());
      if (!record) this.removeMember(member);
      else {
        member.setName(record.record_name ?? '');
        member.setAuthLevel(record.auth_level ?? 0);
        this.regroup(member, record.group_id_list);
      }
    }
    this.formatMemberGroupInfo(answer);
  }
  removeMembers(members: readonly (TeamMember | string)[]): void {
    for (const member of members) this.removeMember(member);
  }
  /** Takes a member or its uin. */
  removeMember(given: TeamMember | string): void {
    const member = typeof given === 'string' ? this.members.get(given) : given;
    if (!member) return;
    this.members.delete(String(member.getUin()));
    this.takeFromGroups(member);
    this.allMembers.removeMember(member);
  }
  removeGroups(groups: readonly (TeamGroup | string)[]): void {
    for (const group of groups) this.removeGroup(group);
  }
  /** Takes a group or its id. */
  removeGroup(group: TeamGroup | string): void {
    this.groups.delete(typeof group === 'string' ? group : String(group.getId()));
  }
  /** False when it holds a group with that id. */
  addGroup(group: TeamGroup): boolean {
    const id = String(group.getId());
    if (this.groups.has(id)) return false;
    this.groups.set(id, group);
    return true;
  }
  getMembers(): TeamMember[] {
    return [...this.members.values()];
  }
  getGroups(): TeamGroup[] {
    return [...this.groups.values()];
  }
  getMemberCount(): number {
    return this.members.size;
  }
  getGroupCount(): number {
    return this.groups.size;
  }
  getGroupAll(): TeamGroup {
    return this.allMembers;
  }
  /** The members without a group. */
  getGroupUnusual(): TeamGroup {
    return this.withoutGroup;
  }
  getMember(uin: number | string): TeamMember | undefined {
    return this.members.get(String(uin));
  }
  removeAllGroupMember(): void {
    this.members.clear();
    this.groups.clear();
    this.allMembers.removeAll();
    this.withoutGroup.removeAll();
  }

  private addMember(member: TeamMember): void {
    const uin = String(member.getUin());
    if (this.members.has(uin)) return;
    this.putIntoGroups(member);
    this.members.set(uin, member);
  }
  private updateGroups(records: TeamGroupItem[] | undefined): void {
    if (!records) return;
    const names = new Map(records.map((each) => [each.member_group_id, each.member_group_name]));
    for (const group of this.getGroups()) {
      if (group.isRenaming()) continue;
      if (names.has(group.getId())) group.setName(names.get(group.getId()) ?? '');
      else if (group.getId() !== ALL_MEMBERS && !group.isTempcreate()) this.removeGroup(group);
    }
    this.formatMemberGroupInfo({ member_group_info_list: records });
  }
  private regroup(member: TeamMember, ids: number[] = []): void {
    if (String(ids) === String(member.getGroupIdList())) return;
    this.takeFromGroups(member);
    member.setGroupIdList(ids);
    this.putIntoGroups(member);
  }
  private putIntoGroups(member: TeamMember): void {
    for (const group of this.groupsOf(member)) group.addMember(member);
    const ids = member.getGroupIdList();
    const hasNoGroup = ids.length === 0 || (ids.length === 1 && Number(ids[0]) === ALL_MEMBERS);
    if (hasNoGroup) this.withoutGroup.addMember(member);
    this.allMembers.addMember(member);
  }
  private takeFromGroups(member: TeamMember): void {
    for (const group of this.groupsOf(member)) group.removeMember(member);
    this.withoutGroup.removeMember(member);
  }
  private groupsOf(member: TeamMember): TeamGroup[] {
    const groups = member.getGroupIdList().map((id) => this.groups.get(String(id)));
    return groups.filter((group) => group !== undefined);
  }
}

/** The team in whose tree the item hangs; none for one that is listed elsewhere. */
export function teamOf(node: FileNode | undefined): TeamNode | undefined {
  return !node || node instanceof TeamNode ? node : teamOf(node.getParent?.());
}

/** Negative for a time that has passed; a part of a day counts as one. 0 for a plan without end. */
function daysUntil(time = 0): number {
  if (!time) return 0;
  const days = (time - Date.now()) / DAY;
  return days > 0 ? Math.ceil(days) : Math.floor(days);
}
