import type { RelqRequestRecord, SdkError, ServiceRecord } from '../../../bridge';
import { bridge } from '../../shared/bridge';
import { account } from './account';

let loginUin: number | string | undefined;

/** Single commands of the service, for those who need no request service. */
export const request = {
  /**
   * Answers the command's record; rejects with `ret` and `msg`, and with the `errorType`
   * "login:invalid" when another account has signed in meanwhile.
   */
  async webapp(command: Omit<RelqRequestRecord, 'cmd'> & { cmd: number }): Promise<ServiceRecord> {
    try {
      return await bridge().relq.invoke(command);
    } catch (error) {
      const accountChanged = loginUin !== undefined && String(loginUin) !== account.getUin();
      throw accountChanged ? { ...(error as SdkError), errorType: 'login:invalid' } : error;
    }
  },

  /** For whom this window shows data. */
  setLoginUin(uin: number | string): void {
    loginUin = uin;
  },
};
