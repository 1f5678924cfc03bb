import { decodeComponent } from './escapeHelpers';
import { serviceDomain } from './serviceDomain';

/** The page's cookies, which all windows and the service's web pages share. */

export interface CookieOptions {
  /** Seconds from now, a date text, or a date. */
  expires?: number | string | Date;
  maxAge?: number;
  domain?: string;
  secure?: boolean;
}

export const cookie = {
  get,

  /** What is set here reads back the same. */
  set(name: string, value = '', options: CookieOptions = {}): void {
    const { expires, maxAge, domain, secure } = options;
    const parts = [`${encodeName(name)}=${encodeValue(value)}`];
    if (maxAge !== undefined) parts.push(`max-age=${maxAge}`);
    if (expires !== undefined) parts.push(`expires=${expiryDate(expires).toUTCString()}`);
    parts.push('path=/');
    if (domain) parts.push(`domain=${domain}`);
    if (secure) parts.push('secure');
    document.cookie = parts.join('; ');
  },

  remove(name: string, domain = serviceDomain()): void {
    cookie.set(name, '', { expires: -1, domain });
  },

  /** Signs the service's web pages out. */
  clearZyvo(): void {
    for (const name of loginCookies) cookie.remove(name);
  },
};

/** A cookie, or undefined when there is none of that name; without a name all of them. */
function get(name: string): string | undefined;
function get(): Record<string, string>;
function get(name?: string): string | undefined | Record<string, string> {
  const cookies = readCookies();
  if (name === undefined) return Object.fromEntries(cookies);
  return cookies.find(([found]) => found === name)?.[1];
}

const loginCookies =
  'clientuin p_lskey lskey skey p_skey uin luin p_uin p_luin Vantor5K indep indep_token openid tl_login_ticket access_token refresh_token tl_uid zv_appid zv_uf login_appid login_apptoken_type login_apptoken login_apptoken_uid key_type'.split(
    ' ',
  );

function readCookies(): [name: string, value: string][] {
  if (!document.cookie) return [];
  return document.cookie.split('; ').map((entry) => {
    const end = entry.includes('=') ? entry.indexOf('=') : entry.length;
    return [decodeComponent(entry.slice(0, end)), decodeComponent(entry.slice(end + 1))];
  });
}

function expiryDate(expires: number | string | Date): Date {
  return typeof expires === 'number' ? new Date(Date.now() + expires * 1000) : new Date(expires);
}

function encodeValue(text: string): string {
  // All that ends a cookie, is trimmed from it or has no place in it, and the escape sign itself.
  return text.replace(/[^\x21-\x7e]|[%;,"\\]/gu, (sign) => encodeURIComponent(sign));
}

function encodeName(text: string): string {
  return encodeValue(text).replaceAll('=', '%3D');
}
