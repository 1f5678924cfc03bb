import { release } from 'node:os';
import type { LoginInfo } from '@bridge';
import type { Cookie, Cookies, Dialogs, ShellWindow, System } from '@shell/api';
import { enviroment, logger, webClient } from '../common';
import type { RelqRequest } from '../sdk/relqRequest';
import { isOnHost, isWebAddress, withQuery } from '@base/webAddresses';

/**
 * Opens addresses of the web outside the client's windows. One that signs in does so by a ticket that
 * counts once, and is kept from the other users of the machine.
 */
export interface ExternalService {
  /**
   * Opens the page in the user's browser. The frame name "NotLogin" asks for the address as it is,
   * without a login jump. Never rejects.
   */
  open(address: string, frameName?: string): Promise<void>;
  /** The address under which a page of the service opens signed in. It counts once. */
  buildExternalUrl(address: string, withoutLogin?: boolean): Promise<string>;
  /** The same for a window of the client, which is signed in beforehand. Nobody there could answer a question. */
  buildOwnUrl(address: string): Promise<string>;
}

/** The signed-in account, as far as a login jump needs it. Fails while nobody is signed in. */
export interface JumpAccount {
  loginInfo(): Pick<LoginInfo, 'loginType' | 'uin' | 'web_st' | 'openid'>;
  sdk(): { user: { fetchTlLoginTicket(): Promise<{ ticket: string }> } };
  relq(): Pick<RelqRequest, 'invoke'>;
}

export interface ExternalServiceParts {
  system: Pick<System, 'openExternal'>;
  dialogs: Pick<Dialogs, 'showErrorBox'>;
  /** Of the client's windows. */
  cookies: Pick<Cookies, 'set'>;
  /** The window that the user sees. */
  windowInSight: () => ShellWindow | undefined;
  account: () => JumpAccount;
  serviceAddress: string;
  trustedSites: string[];
  feedbackSite: string;
  tolliAppId: string;
  platform?: NodeJS.Platform;
}

const WEB_ST_LENGTH = 224;

export function createExternalService(parts: ExternalServiceParts): ExternalService {
  const { system, dialogs, cookies, windowInSight } = parts;
  const { serviceAddress, trustedSites, feedbackSite } = parts;
  const { platform = process.platform } = parts;
  const { host } = new URL(serviceAddress);
  /** Addresses for which a ticket is awaited. Who sees nothing happen clicks again, and wants one page. */
  const awaited = new Set<string>();

  async function buildExternalUrl(address: string, withoutLogin = false): Promise<string> {
    if (withoutLogin || !isOnHost(address, [host, ...trustedSites], true)) {
      if (!isOnHost(address, [feedbackSite], false)) return address;
      return withQuery(address, { clientVersion: enviroment.version_, osVersion: release() });
    }
    const isSupport = isOnHost(address, [`${host}/support`], false);
    const source = `${platform}_desktop`;
    const page = isSupport ? withQuery(address, { version: enviroment.version_, source }) : address;
    const account = parts.account();
    return account.loginInfo().loginType === 'tolli'
      ? jump('/', await tolliParameters(account, page, parts.tolliAppId))
      : jump('/zvclient_jump', await keshParameters(account, page, platform));
  }

  function jump(path: string, parameters: Record<string, string>): string {
    return `${new URL(path, serviceAddress).href}?${new URLSearchParams(parameters)}`;
  }

  return {
    buildExternalUrl,
    async buildOwnUrl(address) {
      const built = await buildExternalUrl(address);
      if (!built.startsWith(new URL('/', serviceAddress).href) || built === address) return built;
      const answer = await webClient.request(built, { method: 'POST' });
      answer.destroy();
      const { location = built, 'set-cookie': given = [] } = answer.headers;
      // Older services sign in only who opens the address.
      if (given.length === 0) return built;
      for (const cookie of given) await cookies.set(readCookie(cookie, built));
      return new URL(location, built).href;
    },
    async open(address, frameName) {
      if (!isWebAddress(address) || awaited.has(address)) return;
      awaited.add(address);
      let built = address;
      try {
        built = await buildExternalUrl(address, frameName === 'NotLogin');
        logger.info(`[external service] open url: ${address}`);
      } catch (error) {
        logger.error(`[external service] open url: ${textOf(error)}`);
      } finally {
        awaited.delete(address);
      }
      await system.openExternal(built, built !== address).catch(() => {
        logger.error("[external service] the system's browser can't be opened");
        const advice = `请复制以下地址，在浏览器中打开：\n${address}`;
        void dialogs.showErrorBox('无法打开浏览器', advice, windowInSight());
      });
    },
  };
}

/** As the service writes those of a sign-in: for all of its pages, and out of the reach of scripts. */
function readCookie(text: string, url: string): Cookie {
  const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(text) ?? [];
  const [, lifetime = 0] = /; Max-Age=(\d+)/.exec(text) ?? [];
  return {
    ...{ url, name, value, path: '/', httpOnly: true, sameSite: 'lax' },
    secure: text.includes('; Secure'),
    expirationDate: Math.floor(Date.now() / 1000) + Number(lifetime),
  };
}

async function keshParameters(
  account: JumpAccount,
  page: string,
  platform: NodeJS.Platform,
): Promise<Record<string, string>> {
  const { uin, openid, web_st = '' } = account.loginInfo();
  const { ticket = '' } = await account.relq().invoke({
    name: 'TlLoginTicketGet',
    data: { openid },
  });
  const isOtherKey = platform === 'darwin' && web_st.length !== WEB_ST_LENGTH;
  return {
    jxlang: '2052',
    from: '2105',
    s_url: page,
    keyindex: isOtherKey ? '19' : '18',
    clientuin: uin,
    clientkey: ticket,
  };
}

async function tolliParameters(
  account: JumpAccount,
  page: string,
  appId: string,
): Promise<Record<string, string>> {
  const { openid = '' } = account.loginInfo();
  const { ticket } = await account.sdk().user.fetchTlLoginTicket();
  const { tl_uid } = await account.relq().invoke({
    name: 'TlGetUid',
    data: { openid, op_type: 2 },
  });
  return {
    from: '3002',
    s_url: page,
    source: '5010',
    openid,
    tl_login_ticket: ticket,
    zv_appid: appId,
    key_type: '1002',
    ...(String(tl_uid) === '-1' ? {} : { tl_uid: String(tl_uid) }),
  };
}

function textOf(error: unknown): string {
  const { msg } = (error ?? {}) as { msg?: unknown };
  return String(msg ?? error);
}
