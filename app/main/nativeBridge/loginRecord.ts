import type { LoginInfo } from '@bridge';
import type { LoginError, LoginInfoMap } from '@native/api/core';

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

/** The signed-in account. */
export function loginInfoOf(info: LoginInfoMap, loginType: LoginInfo['loginType']): LoginInfo {
  const facts = Object.entries(fieldNumbers).map(([field, number]) => [field, info[number]]);
  return { ...(Object.fromEntries(facts) as Omit<LoginInfo, 'loginType'>), loginType };
}

/** Why a sign-in failed. Its `info` carries tickets: show and log only `from` and `error`. */
export interface LoginFailureRecord {
  from: 'proxy' | 'relq';
  error: string;
  info?: LoginInfo;
  /** It may go better the next time: no answer came, or the user will be asked. */
  mayTryAgain?: boolean;
}

export function describeLoginError(error: LoginError): string {
  const code = error.GetSdkCode() || error.GetRelqCode() || error.GetBizCode() || -1;
  const text = error.GetSdkDesc() || error.GetRelqDesc() || error.GetBizDesc() || '';
  return `${text}[${code}]`;
}
