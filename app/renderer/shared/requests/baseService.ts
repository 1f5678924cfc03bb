import type { RequestHead, ServiceRecord } from '@bridge';
import { bridge } from '../bridge';
import { bussType } from '../base/businessTypes';

export interface ServiceOptions {
  bussType?: number;
  teamUin?: number;
}

/** Requests for one space: the user's own drive, or the team space that is current. */
export class BaseService {
  _buss_type: number | undefined;
  _team_uin: number | undefined;
  private readonly savedTypes: (number | undefined)[] = [];

  constructor(options: ServiceOptions) {
    this._buss_type = options.bussType;
    this._team_uin = options.teamUin;
  }

  setBussType(type: number | undefined): void {
    this._buss_type = type;
    bridge().sdk.team.setBuzzType(type as number);
  }

  /** Works for the user's own drive until `restoreBussType`. Such pairs may be nested. */
  saveBussType(): void {
    this.savedTypes.push(this._buss_type);
    this.setBussType(bussType.PERSON);
  }

  restoreBussType(): void {
    if (this.savedTypes.length > 0) this.setBussType(this.savedTypes.pop());
  }

  async setTeamUin(uin: number): Promise<void> {
    this._team_uin = uin;
  }

  /** One command of the service. Without another head it goes out for this object's space. */
  protected send(
    protocol: string,
    name: string,
    cmd: number,
    data: ServiceRecord = {},
    extReqHead: RequestHead | undefined = this.head(),
  ): Promise<ServiceRecord> {
    return bridge().relq.invoke({ protocol, name, cmd, extReqHead, data });
  }

  protected head(): RequestHead {
    return makeHead(this._buss_type, this._team_uin);
  }

  /** Another user's share belongs to none of this user's spaces, so its head names only a saved one. */
  protected shareHead(): RequestHead {
    return makeHead(this.savedTypes.at(-1), this._team_uin);
  }
}

/** What is not set is not sent. */
function makeHead(type: number | undefined, teamUin: number | undefined): RequestHead {
  return {
    ...(type !== undefined && { buss_type: type }),
    zyvo_team_info: teamUin === undefined ? {} : { team_uin: teamUin },
  };
}
