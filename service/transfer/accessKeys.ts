import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

export const cookieName = 'Vantor5K';

const secretLength = 32;
const day = 24 * 60 * 60 * 1000;

/** A content that may be fetched under a name. */
export interface Access {
  /** For whom the address was made. */
  uin: number;
  sha: string;
  name: string;
  /** Shown in pages, which send no cookie. */
  isPicture?: boolean;
  expires: number;
}

/**
 * Addresses and cookies that open file contents. They are signed, not stored, so that downloads go
 * on after the service has restarted.
 */
export class AccessKeys {
  private readonly secret: Buffer;

  constructor(
    secretPath: string,
    private readonly now: () => number,
  ) {
    this.secret = readOrMakeSecret(secretPath);
  }

  create(access: Access): string {
    const text = Buffer.from(JSON.stringify(access)).toString('base64url');
    return `${text}.${this.sign('key', text)}`;
  }

  /** Nothing for a key that we did not make, and for one whose time has passed. */
  read(key: string): Access | undefined {
    const [text, signature] = key.split('.');
    if (!text || !isSame(signature, this.sign('key', text))) return undefined;
    const access = JSON.parse(Buffer.from(text, 'base64url').toString('utf8')) as Access;
    return access.expires > this.now() ? access : undefined;
  }

  /** One value for all of a user's downloads of a day: browsers keep only one a name. */
  cookieOf(uin: number): string {
    return this.cookieAt(uin, this.today());
  }

  isCookieOf(uin: number, value: string | undefined): boolean {
    return [this.today(), this.today() - 1].some((date) => isSame(value, this.cookieAt(uin, date)));
  }

  private today(): number {
    return Math.floor(this.now() / day);
  }

  private cookieAt(uin: number, date: number): string {
    return this.sign('cookie', `${uin} ${date}`);
  }

  private sign(purpose: string, text: string): string {
    return createHmac('sha256', this.secret).update(`${purpose} ${text}`).digest('base64url');
  }
}

/** A secret that a crash has cut short could be guessed, so it counts as none. */
function readOrMakeSecret(path: string): Buffer {
  const kept = existsSync(path) ? readFileSync(path) : undefined;
  if (kept?.length === secretLength) return kept;
  const secret = randomBytes(secretLength);
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  writeFileSync(path, secret, { mode: 0o600, flush: true });
  return secret;
}

function isSame(given: string | undefined, expected: string): boolean {
  const bytes = Buffer.from(given ?? '');
  return bytes.length === expected.length && timingSafeEqual(bytes, Buffer.from(expected));
}
