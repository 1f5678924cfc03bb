import { join } from 'node:path';
import { CommandCaller } from './commandCaller';
import { codeText, CommandFailure, coreCodes } from './coreCodes';
import { DriveCacheLink } from './database/driveCacheLink';
import { DriveLists } from './driveLists';
import type { RelqSDKJSObject } from './network/relqSDKJSObject';
import { accountOperations } from './operations/accountOperations';
import { driveOperations } from './operations/driveOperations';
import { listOperations } from './operations/listOperations';
import { messageOperations } from './operations/messageOperations';
import { noteOperations } from './operations/noteOperations';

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
 * before the service does. Every operation of `operations/` is a method of this object.
 */
export class ZyvoSDKV8 {
  private context_: ZyvoContextV8 | undefined;
  private globalContext_: ZyvoGlobalContextV8 | undefined;
  private uin_ = 0;
  private cachePath_ = '';

  private readonly log_ = (message: string, level = 1) =>
    this.globalContext_?.trace(message, level);
  private readonly caller_ = new CommandCaller(async (command, body) => {
    if (!this.context_?.relq) throw new CommandFailure(coreCodes.notSignedIn);
    return this.context_.relq.send(command, body);
  });
  private readonly cache_ = new DriveCacheLink(this.log_);
  private readonly lists_ = new DriveLists(this.caller_, this.cache_, this.log_);

  constructor() {
    const context = { caller: this.caller_, lists: this.lists_ };
    Object.assign(
      this,
      messageOperations(context),
      listOperations(context),
      driveOperations(context),
      noteOperations(context),
      accountOperations(context),
    );
  }

  registerContext(context: ZyvoContextV8): void {
    this.context_ = context;
    if (context.relq) context.relq.driveChanged = () => this.lists_.driveChanged();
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
    this.lists_.reset();
    this.cache_.open(this.databasePath_());
  }

  setBuzzType(type: number): void {
    this.caller_.setBusinessType(type);
  }

  getErrCodeInfo(code: number): string {
    return codeText(Number(code));
  }

  destroy(): void {
    this.cache_.close();
  }

  /** Every user has a database of their own. */
  private databasePath_(): string {
    return this.cachePath_ && this.uin_ ? join(this.cachePath_, `${this.uin_}.db`) : '';
  }
}
