import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/**
 * Where things are. Every value has a default that works on a fresh machine; a file named by
 * `ZYVO_SETTINGS` (JSON) or an environment variable replaces it.
 */
export interface Settings {
  /** Address of the drive service. */
  serviceAddress: string;
  /** Host whose service takes the place of the drive service in development mode; empty: none. */
  debugService: string;
  /** Origin of the client's own pages: on the service's site, so that both share cookies. */
  pagesOrigin: string;
  /** The user's application-data folder, in which the client's local data folder lies. */
  applicationData: string;
  /** Folder of the local drive service's database and file contents. */
  serviceData: string;
  /** Server to which the local service hands mail (`smtp://…`); empty: its outbox folder. */
  mailServer: string;
  /** To how many receivers an account of the local service may write on one day, codes included. */
  mostMailsADay: number;
  /** Path of the Chromium browser; empty: looked for on PATH. */
  browser: string;
  /** Opens a debugging port in the desktop shell. Only tests ask for it. */
  debugPort: number;
  /** Account and password with which the login program signs in without a window. */
  account: string;
  password: string;
  /** Kind of that account: "kesh" or "tolli". */
  loginType: string;
  /** Opens a debugging port in the sign-in window. Only tests ask for it. */
  loginDebugPort: number;
  /** Opens a debugging port in the video player. Only tests ask for it. */
  playerDebugPort: number;
  /** Hosts beside the service's own, separated by commas, whose pages open signed in. */
  trustedSites: string;
  /** Host of the feedback pages when they don't belong to the service's own. */
  feedbackSite: string;
  /** The client's number at the open platform of the Tolli accounts. */
  tolliAppId: string;
  /** Address of the promotions' service; empty: the drive service. */
  promotionAddress: string;
  /** Goes with the request that keeps a Tolli sign-in alive. */
  antiForgeryValue: string;
  /** Where the windows send usage reports; empty: nowhere. */
  usageReportAddress: string;
  /** Host (or origin) through which notes load pictures of other sites; empty: the service. */
  imageGateway: string;
  /** Notes load the small pictures below this address from the host that follows; empty: as written. */
  emoticonAddress: string;
  staticImageHost: string;
  /** Pages that pass a share link on to friends; empty: the service's own. */
  keshShareAddress: string;
  keshnookShareAddress: string;
  /** Domain of the accounts' mail addresses; empty: the service's host. */
  mailDomain: string;
  /** Address of a server that draws the UML diagrams of notes; empty: the client draws them. */
  diagramServer: string;
  /** Collected articles of the first host open at the second one; empty: where they were found. */
  newsSite: string;
  newsArticleSite: string;
  /** Hosts, separated by commas, from which the local service fetches although they are not public. */
  outsideHosts: string;
  /** Keeps the passwords in stored transfers unreadable. */
  recordPassphrase: string;
  /** Ed25519 key (SPKI, base64) with which updates are signed; without one none is installed. */
  updateKey: string;
  /** Addresses of the rules that offer updates; empty: the service's own. */
  updateConfig: string;
  developmentUpdateConfig: string;
  debugUpdateConfig: string;
  /** Where the monitor, the crash reporter and the error reporter send, and as whom; empty: nowhere. */
  monitorAddress: string;
  monitorProjectId: string;
  crashAddress: string;
  crashProductId: string;
  crashAppKey: string;
  errorReportAddress: string;
}

const environmentNames: Record<keyof Settings, string> = {
  serviceAddress: 'ZYVO_SERVICE',
  debugService: 'ZYVO_DEBUG_SERVICE',
  pagesOrigin: 'ZYVO_PAGES_ORIGIN',
  applicationData: 'ZYVO_DATA',
  serviceData: 'ZYVO_SERVICE_DATA',
  mailServer: 'ZYVO_MAIL_SERVER',
  mostMailsADay: 'ZYVO_MOST_MAILS_A_DAY',
  browser: 'ZYVO_BROWSER',
  debugPort: 'ZYVO_DEBUG_PORT',
  account: 'ZYVO_ACCOUNT',
  password: 'ZYVO_PASSWORD',
  loginType: 'ZYVO_LOGIN_TYPE',
  loginDebugPort: 'ZYVO_LOGIN_DEBUG_PORT',
  playerDebugPort: 'ZYVO_PLAYER_DEBUG_PORT',
  trustedSites: 'ZYVO_TRUSTED_SITES',
  feedbackSite: 'ZYVO_FEEDBACK_SITE',
  tolliAppId: 'ZYVO_TOLLI_APP_ID',
  promotionAddress: 'ZYVO_PROMOTION_ADDRESS',
  antiForgeryValue: 'ZYVO_ANTI_FORGERY_VALUE',
  usageReportAddress: 'ZYVO_USAGE_REPORT_ADDRESS',
  imageGateway: 'ZYVO_IMAGE_GATEWAY',
  emoticonAddress: 'ZYVO_EMOTICON_ADDRESS',
  staticImageHost: 'ZYVO_STATIC_IMAGE_HOST',
  keshShareAddress: 'ZYVO_KESH_SHARE_ADDRESS',
  keshnookShareAddress: 'ZYVO_KESHNOOK_SHARE_ADDRESS',
  mailDomain: 'ZYVO_MAIL_DOMAIN',
  diagramServer: 'ZYVO_DIAGRAM_SERVER',
  newsSite: 'ZYVO_NEWS_SITE',
  newsArticleSite: 'ZYVO_NEWS_ARTICLE_SITE',
  outsideHosts: 'ZYVO_OUTSIDE_HOSTS',
  recordPassphrase: 'ZYVO_RECORD_PASSPHRASE',
  updateKey: 'ZYVO_UPDATE_KEY',
  updateConfig: 'ZYVO_UPDATE_CONFIG',
  developmentUpdateConfig: 'ZYVO_DEVELOPMENT_UPDATE_CONFIG',
  debugUpdateConfig: 'ZYVO_DEBUG_UPDATE_CONFIG',
  monitorAddress: 'ZYVO_MONITOR_ADDRESS',
  monitorProjectId: 'ZYVO_MONITOR_PROJECT_ID',
  crashAddress: 'ZYVO_CRASH_ADDRESS',
  crashProductId: 'ZYVO_CRASH_PRODUCT_ID',
  crashAppKey: 'ZYVO_CRASH_APP_KEY',
  errorReportAddress: 'ZYVO_ERROR_REPORT_ADDRESS',
};

const USUAL_PORT = 21080;

export function readSettings(environment: NodeJS.ProcessEnv = process.env): Settings {
  const applicationData =
    environment.ZYVO_DATA || environment.XDG_CONFIG_HOME || join(homedir(), '.config');
  const settings: Settings = {
    serviceAddress: ownServiceAddress(applicationData),
    debugService: '',
    pagesOrigin: '',
    applicationData,
    serviceData: join(applicationData, 'ZyvoService'),
    mailServer: '',
    mostMailsADay: 300,
    browser: '',
    debugPort: 0,
    account: '',
    password: '',
    loginType: 'kesh',
    loginDebugPort: 0,
    playerDebugPort: 0,
    trustedSites: '',
    feedbackSite: '',
    tolliAppId: '',
    promotionAddress: '',
    antiForgeryValue: '2718',
    usageReportAddress: '',
    imageGateway: '',
    emoticonAddress: '',
    staticImageHost: '',
    keshShareAddress: '',
    keshnookShareAddress: '',
    mailDomain: '',
    diagramServer: '',
    newsSite: '',
    newsArticleSite: '',
    outsideHosts: '',
    recordPassphrase: 'qhvmzrkeotwbjxnaypdlsgcu',
    updateKey: '',
    updateConfig: '',
    developmentUpdateConfig: '',
    debugUpdateConfig: '',
    monitorAddress: '',
    monitorProjectId: '',
    crashAddress: '',
    crashProductId: '',
    crashAppKey: '',
    errorReportAddress: '',
    ...readSettingsFile(environment.ZYVO_SETTINGS),
  };
  for (const [name, variable] of Object.entries(environmentNames)) {
    const value = environment[variable];
    if (!value) continue;
    const isNumber = typeof settings[name as keyof Settings] === 'number';
    Object.assign(settings, { [name]: isNumber ? Number(value) : value });
  }
  // The launcher tells the user about an address that is none.
  if (URL.canParse(settings.serviceAddress)) {
    settings.pagesOrigin ||= pagesOriginOf(settings.serviceAddress);
  }
  return settings;
}

/**
 * The origin of the client's pages for that service. No name lies below a bare number, so there the
 * port differs: cookies are shared between ports, too.
 */
export function pagesOriginOf(serviceAddress: string): string {
  const { protocol, hostname, port } = new URL(serviceAddress);
  const hasNoDomain = hostname === 'localhost' || /^[\d.]+$|^\[/.test(hostname);
  if (!hasNoDomain) return `${protocol}//app.${hostname}`;
  return `${protocol}//${hostname}${port ? '' : ':8080'}`;
}

/**
 * What differs from the usual address of the user's own service: its `port`, where that belongs to
 * somebody else's, and the `host` by which other machines reach it.
 */
export function ownServiceFile(applicationData: string, part: 'port' | 'host'): string {
  return join(applicationData, 'ZyvoService', part);
}

/** Of the service that a client starts on this machine. */
export function ownServiceAddress(applicationData: string): string {
  const read = (part: 'port' | 'host') => {
    try {
      return readFileSync(ownServiceFile(applicationData, part), 'utf8').trim();
    } catch {
      return '';
    }
  };
  return `http://${read('host') || 'zyvo.localhost'}:${Number(read('port')) || USUAL_PORT}`;
}

function readSettingsFile(path: string | undefined): Partial<Settings> {
  if (!path) return {};
  return JSON.parse(readFileSync(path, 'utf8')) as Partial<Settings>;
}
