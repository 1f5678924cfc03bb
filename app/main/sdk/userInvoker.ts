import type { SdkError } from '@bridge/records';
import { userCalls } from '@protocol/builtCalls';
import { Invoker, withBuilt } from './build';

const UserRequests = withBuilt(Invoker, userCalls);

/** The signed-in account. */
export class UserInvoker extends UserRequests {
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

  async verifyPassword(password: string): Promise<{ cs_sig: string[] }> {
    return { cs_sig: await this.sdk_.invoke('verifyPassword', password, '') };
  }
}
