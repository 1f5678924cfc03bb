import type { SdkError, ServiceRecord } from '../../bridge/records';
import { loadCoreSdk } from '../../native/sdk/core';
import { build, type BuiltMethods } from './build';
import type { SDKRequest } from './sdkRequest';

// eslint-disable-next-line @typescript-eslint/no-unsafe-declaration-merging
export interface UserInvoker extends BuiltMethods<'fetchUserConfig'> {}

/** The signed-in account. */
// eslint-disable-next-line @typescript-eslint/no-unsafe-declaration-merging
export class UserInvoker {
  constructor(readonly sdk_: SDKRequest) {}

  getUin(): number | undefined {
    return this.sdk_.getUin();
  }

  getOpenid(): string | undefined {
    return this.sdk_.getOpenid();
  }

  getLoginType(): string | undefined {
    return this.sdk_.getLoginType();
  }

  /** A ticket with which a browser page signs a Tolli account in. */
  async fetchTlLoginTicket(): Promise<{ ticket: string; keyType: number }> {
    const operation = 'fetchTlLoginTicket';
    if (this.getLoginType() !== 'tolli') {
      throw { ret: -1, msg: '非Tolli登陆', from: operation } satisfies SdkError;
    }
    const [ticket, keyType] = await this.sdk_.invoke(operation, this.getOpenid(), this.getUin());
    return { ticket, keyType };
  }

  async verifyPassword(password: string): Promise<ServiceRecord> {
    return { cs_sig: await this.sdk_.invoke('verifyPassword', password, '') };
  }
}

build(UserInvoker, 'fetchUserConfig', loadCoreSdk().messages.DiskUserConfigGetMsgReq);
