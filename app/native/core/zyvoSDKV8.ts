import { join } from 'node:path';
import { serviceMark } from '@base/client/chosenService';
import type { RequestSpace } from '@protocol';
import { diskCalls, noteCalls, userCalls } from '@protocol/builtCalls';
import { keyOf } from '@protocol/commands';
import { smallContents } from '@native/transfer/smallContents';
import { CommandCaller, type SendCommand } from './commandCaller';
import { codeText, CommandFailure, coreCodes } from './coreCodes';
import { DriveCacheLink } from './database/driveCacheLink';
import { DriveLists } from './driveLists';
import type { RelqSDKJSObject } from './network/relqSDKJSObject';
import { accountOperations } from './operations/accountOperations';
import { driveOperations } from './operations/driveOperations';
import { listOperations } from './operations/listOperations';
import { messageOperations } from './operations/messageOperations';
import { noteOperations } from './operations/noteOperations';
import { once, type Operations } from './operations/operation';
import { teamOperations } from './operations/teamOperations';

/** Gives the core SDK its road to the service. */
export class ZyvoContextV8 {
  relq: RelqSDKJSObject | undefined;

  SetRelqSDK(relq: RelqSDKJSObject): void {
    this.relq = relq;
  }
}

/** Gets the core SDK's log lines; level 2 is a warning, 3 an error. */
export class ZyvoGlobalContextV8 {
  constructor(readonly trace: (message: string, level: number) => void) {}
}

/**
 * The core SDK: typed requests of the signed-in user, with a local database that answers lists
 * before the service does. Every operation of `operations/` is a method of this object, for the
 * user's own drive; only those of teams follow `setBuzzType` and `setTeamUin`.
 */
export class ZyvoSDKV8 {
  private context_: ZyvoContextV8 | undefined;
  private globalContext_: ZyvoGlobalContextV8 | undefined;
  private uin_ = 0;
  private cachePath_ = '';

  private readonly log_ = (message: string, level = 1) =>
    this.globalContext_?.trace(message, level);
  private readonly send_: SendCommand = async (command, body) => {
    if (!this.context_?.relq) throw new CommandFailure(coreCodes.notSignedIn);
    return this.context_.relq.send(command, body);
  };
  private readonly cache_ = new DriveCacheLink(this.log_);
  private readonly spaces_ = new Map<string, { lists: DriveLists; operations: Operations }>();
  private readonly chosenTeam_: RequestSpace = {};

  constructor() {
    const chosen = teamOperations(new CommandCaller(this.send_, this.chosenTeam_));
    Object.assign(this, this.inSpace({ bussType: 0 }), chosen);
  }

  /** The operations for one space, with its own head and its own lists in the local database. */
  inSpace(space: RequestSpace): Operations {
    const key = keyOf(space);
    const known = this.spaces_.get(key);
    if (known) return known.operations;
    const caller = new CommandCaller(this.send_, { ...space });
    const lists = new DriveLists(key, caller, this.cache_, this.log_);
    const context = { caller, lists };
    const operations = {
      ...messageOperations(caller, { ...diskCalls, ...noteCalls, ...userCalls }),
      ...listOperations(context),
      ...driveOperations(context),
      ...noteOperations(context),
      ...accountOperations(context),
      ...teamOperations(caller),
    };
    this.spaces_.set(key, { lists, operations });
    return operations;
  }

  registerContext(context: ZyvoContextV8): void {
    this.context_ = context;
    if (!context.relq) return;
    const { relq } = context;
    smallContents.setRoad((contents) => relq.sendContents(contents));
    context.relq.driveChanged = () => this.spaces_.forEach(({ lists }) => lists.driveChanged());
    context.relq.itemsHidden = () => {
      this.spaces_.forEach(({ lists }) => lists.reset());
      this.cache_.call('erase').catch((error: Error) => this.log_(error.message, 3));
    };
  }

  registerGlobalContext(context: ZyvoGlobalContextV8): void {
    this.globalContext_ = context;
  }

  setUin(uin: number): void {
    this.uin_ = uin;
  }

  setCachePath(path: string): void {
    this.cachePath_ = path;
  }

  /** Opens the local database, so that it is there when the first list is asked for. */
  presetLocalServices(): void {
    this.cache_.open(this.databasePath_());
  }

  reset(): void {
    this.spaces_.forEach(({ lists }) => lists.reset());
    this.cache_.open(this.databasePath_());
  }

  setBuzzType(type: number): void {
    this.chosenTeam_.bussType = type;
  }

  /** 0 or nothing: no team. */
  readonly setTeamUin = once((uin: number | string | undefined) => {
    const number = Number(uin || 0);
    if (!Number.isSafeInteger(number) || number < 0) {
      return Promise.reject(new CommandFailure(coreCodes.unreadableRequest));
    }
    this.chosenTeam_.teamUin = number;
    return Promise.resolve([]);
  });

  getErrCodeInfo(code: number): string {
    return codeText(Number(code));
  }

  destroy(): void {
    this.cache_.close();
  }

  /** Every user has a database of their own. */
  private databasePath_(): string {
    const name = `${this.uin_}${encodeURIComponent(serviceMark())}.db`;
    return this.cachePath_ && this.uin_ ? join(this.cachePath_, name) : '';
  }
}
