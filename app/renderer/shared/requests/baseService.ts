/**
 * How a window asks the service. A command is a method in the fitting group of this folder, which says
 * `service.send('PwdAdd', { pwd_md5 })`; its types and number come from `protocol/`. Only what the engine's own
 * copy of the lists has to follow is a typed call of the core SDK instead, as in `service.disk()`. `asked.ts`
 * shows the user what is under way.
 *
 * Callers take the service of their space, `namespace('PERSON')` or `namespace('ZYVO_TEAM')`, or that of one
 * team by `ofTeam`.
 */
import type { DiskBridge, SpaceSdkBridge } from '@bridge';
import type {
  CommandAnswer,
  CommandName,
  CommandRequest,
  ExtReqHead,
  RequestSpace,
} from '@protocol';
import { headOf } from '@protocol/commands';
import { bridge } from '../bridge';
import { bussType } from '../base/businessTypes';
import { asked, askedCalls } from './asked';
import { bringsSafeToken, noticingTokenEnd } from './safeTokenEnd';
import { noticed } from './teamRefusals';

/** Requests for one space: the user's own drive, or the team space that is current. */
export class BaseService {
  _buss_type: number | undefined;
  _team_uin: number | undefined;
  private readonly savedTypes: (number | undefined)[] = [];

  constructor(options: RequestSpace) {
    this._buss_type = options.bussType;
    this._team_uin = options.teamUin;
  }

  setBussType(type: number | undefined): void {
    this._buss_type = type;
    bridge().sdk.team.setBuzzType(type);
  }

  /** Works for the user's own drive until `restoreBussType`. Such pairs may be nested. */
  saveBussType(): void {
    this.savedTypes.push(this._buss_type);
    this.setBussType(bussType.PERSON);
  }

  restoreBussType(): void {
    if (this.savedTypes.length > 0) this.setBussType(this.savedTypes.pop());
  }

  setTeamUin(uin: number): Promise<void> {
    this._team_uin = uin;
    return Promise.resolve();
  }

  /** One command of the service. Without another head it goes out for this object's space. */
  send<Name extends CommandName>(
    name: Name,
    data: CommandRequest<Name> = {},
    extReqHead: ExtReqHead = headOf(this.space()),
  ): Promise<CommandAnswer<Name>> {
    const command = { name, extReqHead, data };
    const request = asked(name, data, () => bridge().relq.invoke(command), extReqHead);
    const answer = bringsSafeToken(data) ? noticingTokenEnd(request) : request;
    const isOfTeam = extReqHead.buss_type === bussType.ZYVO_TEAM;
    return isOfTeam ? noticed(answer, extReqHead.zyvo_team_info?.team_uin) : answer;
  }

  /** Another user's share belongs to none of this user's spaces, so its head names only a saved one. */
  sendForeign<Name extends CommandName>(name: Name, data: CommandRequest<Name>) {
    return this.send(name, data, headOf({ ...this.space(), bussType: this.savedTypes.at(-1) }));
  }

  /** The typed calls of the drive, for this object's space as it is now. */
  disk(): DiskBridge {
    const { sdk } = bridge();
    return this.asking(this._buss_type ? sdk.inSpace(this.space()).disk : sdk.disk);
  }

  /** The typed calls of this object's team. */
  team(): SpaceSdkBridge['team'] {
    return this.asking(bridge().sdk.inSpace(this.space()).team);
  }

  private asking<Calls extends object>(calls: Calls): Calls {
    const space = this.space();
    if (space.bussType !== bussType.ZYVO_TEAM) return askedCalls(calls, space);
    return askedCalls(calls, space, (answer) => noticed(answer, space.teamUin));
  }

  private space(): RequestSpace {
    return { bussType: this._buss_type, teamUin: this._team_uin };
  }
}
