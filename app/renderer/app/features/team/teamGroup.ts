import { shallowReactive } from 'vue';
import type { TeamGroupItem } from '@protocol';
import { TeamEntry } from './teamEntry';
import type { TeamMember } from './teamMember';

export interface TeamGroupRecord extends TeamGroupItem {
  group_member_num?: number;
  /** It is still to be named, and the service doesn't know it yet. */
  tempcreate?: boolean;
  renaming?: boolean;
  tempname?: string;
}

/** A group of members, of a team or in a folder's list of members. */
export class TeamGroup extends TeamEntry<TeamGroupRecord> {
  private readonly members = shallowReactive(new Map<string, TeamMember>());
  private readonly subGroups = shallowReactive(new Map<string, TeamGroup>());
  private storedCount: number;
  private hadMembers = false;

  constructor(record: TeamGroupRecord) {
    super(record, record.member_group_name ?? '');
    this.storedCount = record.member_num ?? record.group_member_num ?? 0;
  }

  getId(): number {
    return this.getOriData().member_group_id ?? 0;
  }
  /** The service's count until members have been added to this object. */
  getMemberCount(): number {
    return this.hadMembers ? this.members.size : this.storedCount;
  }
  getMembers(): TeamMember[] {
    return [...this.members.values()];
  }
  getMember(uin: number | string): TeamMember | undefined {
    return this.members.get(String(uin));
  }
  addMembers(members: readonly TeamMember[]): void {
    for (const member of members) this.addMember(member);
  }
  addMember(member: TeamMember): void {
    const uin = String(member.getUin());
    if (this.members.has(uin)) return;
    this.members.set(uin, member);
    this.storedCount += 1;
    this.hadMembers = true;
  }
  /** Takes a member or its uin. */
  removeMember(member: TeamMember | string): void {
    const uin = typeof member === 'string' ? member : String(member.getUin());
    if (this.members.delete(uin)) this.storedCount -= 1;
  }
  addSubGroup(group: TeamGroup): void {
    const id = String(group.getId());
    if (!this.subGroups.has(id)) this.subGroups.set(id, group);
  }
  getSubGroup(): TeamGroup[] {
    return [...this.subGroups.values()];
  }
  /** Takes a group or its id. */
  removeSubGroup(group: TeamGroup | string): void {
    this.subGroups.delete(typeof group === 'string' ? group : String(group.getId()));
  }
  isGroup(): boolean {
    return true;
  }
  isTempcreate(): boolean {
    return Boolean(this.getOriData().tempcreate);
  }
  removeAll(): void {
    this.storedCount = 0;
    this.members.clear();
    this.subGroups.clear();
  }
}

/** Tells members and groups of one list apart. */
export function entryKey(entry: TeamMember | TeamGroup): string {
  return entry instanceof TeamGroup ? `group ${entry.getId()}` : `member ${entry.getUin()}`;
}
