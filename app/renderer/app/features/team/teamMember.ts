/*
 * Wraps a member's record and reads uin, groups and the creator flag from it on each call. The
 * logo is copied at construction, so `setLogo` leaves the record as it was.
 */
import type { TeamMemberItem } from '@protocol';
import { teamAuth } from '@shared/model/teamAuth';
import { TeamEntry } from './teamEntry';

export interface TeamMemberRecord extends TeamMemberItem {
  renaming?: boolean;
  tempname?: string;
}

/** One member of a team, or of a folder's list of members with the level there. */
export class TeamMember extends TeamEntry<TeamMemberRecord> {
  private logo: string;

  constructor(record: TeamMemberRecord) {
    super(record, record.record_name ?? '');
    this.logo = record.logo ?? '';
  }

  getUin(): number {
    return this.getOriData().member_uin ?? 0;
  }
  getInviterUin(): number | undefined {
    return this.getOriData().inviter_uin;
  }
  getJoinTime(): number | undefined {
    return this.getOriData().join_time;
  }
  setLogo(logo: string): void {
    this.logo = logo;
  }
  getLogo(): string {
    return this.logo;
  }
  getGroupIdList(): number[] {
    return this.getOriData().group_id_list ?? [];
  }
  /**
   * Changes the record only, not the groups that list the member. `TeamNode.regroup` therefore
   * takes the member out by the old ids first and puts it in by the new ones after.
   */
  setGroupIdList(ids: number[] | undefined): void {
    this.getOriData().group_id_list = ids;
  }
  isGroup(): boolean {
    return false;
  }
  isCreater(): boolean {
    return Boolean(this.getOriData().is_creater);
  }
  isTeamManager(): boolean {
    return this.getAuthLevel() === teamAuth.TEAM_MANAGE;
  }
}
