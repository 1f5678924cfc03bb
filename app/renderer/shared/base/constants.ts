import { browser } from './browser';
import { bussType } from './businessTypes';
import { cookie } from './cookie';
import { serviceDomain } from './serviceDomain';

declare global {
  interface Window {
    __debug__?: boolean;
    __alpha__?: boolean;
    __desktop_shell__?: boolean;
  }
}

export const APPIDS = { DESKTOP: 30151 } as const;
export const LANGUAGES = { DEFAULT: 2052, ZH: 2052, EN: 1033 } as const;

/**
 * Where the page runs. Every value is read anew from the page, the user agent and the cookies, so
 * a switch that is turned shows at the next reading.
 */
export const constants = {
  IS_NODE_ENV: false,
  IS_BROWSER_ENV: true,

  get IS_DESKTOP_SHELL(): boolean {
    return window.__desktop_shell__ === true;
  },
  /** A chat program hosts the page; never the client's own. */
  IS_LUMBOX: false,
  /** The service's older native client hosts the page. */
  get IS_ZV_CLIENT(): boolean {
    return cookie.get('zv_client_ver') !== undefined;
  },
  get IS_DEBUG(): 'url' | 'window' | 'cookie' | false {
    if (constants.SEARCH.includes('__debug__')) return 'url';
    if (window.__debug__) return 'window';
    return cookie.get('debug') === 'on' ? 'cookie' : false;
  },
  get IS_ALPHA(): boolean {
    return (
      constants.SEARCH.includes('__alpha__') ||
      window.__alpha__ === true ||
      cookie.get('alpha') === 'on'
    );
  },
  get UA(): string {
    return navigator.userAgent.toLowerCase();
  },
  /** Of the service's addresses, whatever the page's own. */
  get PROTOCOL(): 'http:' | 'https:' {
    return constants.IS_DEBUG ? 'http:' : 'https:';
  },
  get IS_HTTPS(): boolean {
    return constants.PROTOCOL === 'https:';
  },
  get DOMAIN(): string {
    return serviceDomain();
  },
  get HOSTNAME(): string {
    return window.location.hostname;
  },
  get PORT(): string {
    return window.location.port;
  },
  get PATHNAME(): string {
    return window.location.pathname;
  },
  get SEARCH(): string {
    return window.location.search;
  },
  get HASH(): string {
    return window.location.hash;
  },
  get URL(): string {
    const { PROTOCOL, HOSTNAME, PATHNAME, SEARCH, HASH } = constants;
    return `${PROTOCOL}//${HOSTNAME}${PATHNAME}${SEARCH}${HASH}`;
  },
  get BROWSER() {
    return browser(constants.UA);
  },
  get BROWSER_NAME(): string {
    const agent = constants.UA;
    if (/msie [\d.]+|rv:[\d.]+\) like gecko/.test(agent)) return 'ie';
    return (
      ['chrome', 'firefox', 'safari', 'webkit'].find((name) => agent.includes(name)) ?? 'unknown'
    );
  },
  get OS_NAME(): string {
    const agent = constants.UA;
    return systemNames.find(([word]) => agent.includes(word))?.[1] ?? 'unknown';
  },
  APPID: APPIDS.DESKTOP,
  TEAM_BUSS_TYPE: bussType.ZYVO_TEAM,
  TEAM_NAME: 'ZYVO_TEAM',
  IS_CORRIN_TEAM: false,
  get LANGUAGE(): 'ZH' | 'EN' {
    const isEnglish = constants.BROWSER.Zyvo
      ? constants.UA.includes('zyvo(en-us)')
      : navigator.language.toLowerCase().includes('en');
    return isEnglish ? 'EN' : 'ZH';
  },
  get LANGUAGE_TYPE(): number {
    return LANGUAGES[constants.LANGUAGE];
  },
  get IS_AS_REVIEW(): boolean {
    return cookie.get('in_asreview') === '1';
  },
};

/** The first word found decides: a phone's agent also names the system it resembles. */
const systemNames: [word: string, name: string][] = [
  ['ipad', 'ipad'],
  ['iphone', 'iphone'],
  ['windows phone', 'windows phone'],
  ['android', 'android'],
  ['windows', 'windows'],
  ['win32', 'windows'],
  ['macintosh', 'mac'],
  ['mac os x', 'mac'],
  ['linux', 'linux'],
];
