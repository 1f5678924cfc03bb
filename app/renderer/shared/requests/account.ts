import { bridge } from '../bridge';
import { cookie } from '../base/cookie';

/** The account that is signed in now. */
export const account = {
  getUin(): string {
    return String(bridge().loginInfo?.uin ?? '');
  },
  /** Names what is kept on this computer for the account alone. */
  nameHere(name = ''): string {
    return `${name}${account.getUin()}${bridge().env.serviceMark ?? ''}`;
  },
  /** "kesh" or "tolli". */
  getType(): string {
    return bridge().loginInfo?.loginType ?? '';
  },
  /** Switches the account: the login program asks for the next one. */
  login(): void {
    bridge().logout();
  },
  /** Signs the service's web pages out. */
  logout(): void {
    cookie.clearZyvo();
  },
};

/** The current token of an account of the chat app. */
export function getTlTk(): string {
  return bridge().loginInfo?.accessToken ?? '';
}
