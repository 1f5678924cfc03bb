import { isLocalName } from '@base/settings/localAddress';
import type { Cookie, Cookies } from './api';
import type { Session } from './chromium/connection';

const sameSiteNames = { no_restriction: 'None', lax: 'Lax', strict: 'Strict' } as const;

interface BrowserCookie {
  name: string;
  value: string;
  domain: string;
  path: string;
  expires: number;
  httpOnly: boolean;
  secure: boolean;
  sameSite?: 'None' | 'Lax' | 'Strict';
}

export class BrowserCookies implements Cookies {
  constructor(private readonly browser: () => Promise<{ session: Session }>) {}

  async set(cookie: Cookie): Promise<void> {
    const { session } = await this.browser();
    const { expirationDate: expires, sameSite, ...rest } = cookie;
    const entry = {
      ...rest,
      domain: rest.domain && `.${rest.domain.replace(/^\./, '')}`,
      expires,
      sameSite: sameSite && sameSiteNames[sameSite],
    };
    await session.send('Storage.setCookies', { cookies: [entry] });
  }

  async get({ url, name }: { url?: string; name?: string }): Promise<Cookie[]> {
    const { session } = await this.browser();
    const { cookies } = await session.send<{ cookies: BrowserCookie[] }>('Storage.getCookies');
    return cookies
      .filter(
        (cookie) => (name === undefined || cookie.name === name) && (!url || fits(cookie, url)),
      )
      .map(fromBrowser);
  }

  async remove(url: string, name: string): Promise<void> {
    const found = await this.get({ url, name });
    await Promise.all(found.map((cookie) => this.set({ ...cookie, value: '', expirationDate: 1 })));
  }
}

function fits(cookie: BrowserCookie, address: string): boolean {
  const { hostname, pathname, protocol } = new URL(address);
  const domain = cookie.domain.replace(/^\./, '');
  const isSubDomain = cookie.domain.startsWith('.') && hostname.endsWith(`.${domain}`);
  const isSecure = protocol === 'https:' || isLocalName(hostname);
  return (
    (hostname === domain || isSubDomain) &&
    pathname.startsWith(cookie.path) &&
    (isSecure || !cookie.secure)
  );
}

function fromBrowser(cookie: BrowserCookie): Cookie {
  const { name, value, domain, path, httpOnly, secure, expires } = cookie;
  const names = { None: 'no_restriction', Lax: 'lax', Strict: 'strict' } as const;
  return {
    ...{ name, value, path, httpOnly, secure },
    url: `${secure ? 'https' : 'http'}://${domain.replace(/^\./, '')}${path}`,
    ...(domain.startsWith('.') ? { domain } : {}),
    ...(cookie.sameSite ? { sameSite: names[cookie.sameSite] } : {}),
    ...(expires > 0 ? { expirationDate: expires } : {}),
  };
}
