import type { RelqRequestRecord, SdkError } from '@bridge';
import type { CommandAnswer, CommandName } from '@protocol';
import { bridge } from '../bridge';
import { resultCodes } from '@protocol/resultCodes';
import { account } from './account';
import { asked } from './asked';
import { bringsSafeToken, noticeTokenEnd } from './safeTokenEnd';

let loginUin: number | string | undefined;

/** Single commands of the service, for those who need no request service. */
export const request = {
  /**
   * Answers the command's record; rejects with `ret` and `msg`, and with the `errorType`
   * "login:invalid" when the login has ended or another account has signed in.
   */
  async webapp<Name extends CommandName>(
    command: RelqRequestRecord<Name>,
  ): Promise<CommandAnswer<Name>> {
    try {
      const { name, data, extReqHead } = command;
      return await asked(name, data, () => bridge().relq.invoke(command), extReqHead);
    } catch (error) {
      if (bringsSafeToken(command.data)) noticeTokenEnd(error);
      throw isLoginOver(error as SdkError)
        ? { ...(error as SdkError), errorType: 'login:invalid' }
        : error;
    }
  },

  /** For whom this window shows data. */
  setLoginUin(uin: number | string | undefined): void {
    loginUin = uin;
  },
};

function isLoginOver({ ret }: SdkError): boolean {
  const accountChanged = loginUin !== undefined && String(loginUin) !== account.getUin();
  return accountChanged || ret === resultCodes.sessionEnded || ret === resultCodes.wrongTicket;
}
