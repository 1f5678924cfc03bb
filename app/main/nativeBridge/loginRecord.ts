import type { LoginInfo } from '@bridge';
import type { LoginError, LoginInfoMap } from '@native/sdk/core';

/** Where the account's facts stand in the information that the network login answers with. */
const fieldNumbers = {
  loginState: 1,
  uin: 2,
  uid: 3,
  code: 13,
  openid: 14,
  refreshToken: 15,
  refreshTokenGenDate: 16,
  refreshTokenExpDate: 17,
  isRegister: 18,
  extra: 19,
  st: 23,
  stkey: 27,
  b2: 29,
  b2key: 30,
  accessToken: 39,
  accessTokenExpDate: 40,
  bizCode: 42,
  bizDesc: 43,
} as const;

/** The signed-in account. One object for the whole run: fresh tickets are put into it. */
export class LoginRecord {
  loginState?: string;
  uin!: string;
  uid?: string;
  code?: string;
  openid?: string;
  refreshToken?: string;
  refreshTokenGenDate?: string;
  refreshTokenExpDate?: string;
  isRegister?: string;
  extra?: string;
  st?: string;
  stkey?: string;
  b2?: string;
  b2key?: string;
  accessToken?: string;
  accessTokenExpDate?: string;
  bizCode?: string;
  bizDesc?: string;
  web_st?: string;

  constructor(
    info: LoginInfoMap,
    readonly loginType: LoginInfo['loginType'],
  ) {
    for (const [field, number] of Object.entries(fieldNumbers)) {
      Object.assign(this, { [field]: info[number] });
    }
  }
}

/** Why a sign-in failed. Its `info` carries tickets: show and log only `from` and `error`. */
export interface LoginFailureRecord {
  from: 'proxy' | 'relq';
  error: string;
  info?: LoginRecord;
  /** No answer came from the service, so nothing is known against the tickets. */
  isUnreachable: boolean;
}

export function describeLoginError(error: LoginError): string {
  const code = error.GetSdkCode() || error.GetRelqCode() || error.GetBizCode() || -1;
  const text = error.GetSdkDesc() || error.GetRelqDesc() || error.GetBizDesc() || '';
  return `${text}[${code}]`;
}
