import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { remembered, type Caller, type Rights } from '../rights';
import type { Store } from '../store';
import type { DriveFile } from '../store/files';

export const COOKIE_NAME = 'Vantor5K';

const SECRET_LENGTH = 32;
const KEY_LENGTH = 32;
const DAY = 24 * 60 * 60 * 1000;

/** What an address opens: the content that a file had when the address was made. */
export interface Access {
  /** For whom the address was made. */
  caller: Caller;
  file: DriveFile;
  sha: string;
  name: string;
  /** Shown in pages, which send no cookie. */
  isPicture: boolean;
}

type SignedAccess = Omit<Access, 'file'> & { fileKey?: string; expires: number };

/**
 * Addresses and cookies that open file contents. They are signed, not stored, so that downloads go
 * on after the service has restarted. An address ends with the right to its file.
 */
export class AccessKeys {
  private readonly secret: Buffer;

  constructor(
    secretPath: string,
    private readonly store: Store,
    private readonly rights: Rights,
    private readonly now: () => number,
  ) {
    this.secret = readOrMakeSecret(secretPath);
  }

  create(caller: Caller, file: DriveFile, expires: number, isPicture = false): string {
    const { key: fileKey, sha, name } = file;
    const { proof, ...user } = remembered(caller);
    // A picture's address stays the same, or lists would load it anew each time.
    const allowedAt = isPicture ? undefined : this.now();
    const access: SignedAccess = {
      caller: { ...user, proof: { ...proof, allowedAt } },
      fileKey,
      sha,
      name,
      isPicture,
      expires,
    };
    const text = Buffer.from(JSON.stringify(access)).toString('base64url');
    return `${text}.${this.sign('key', text)}`;
  }

  /** The key of the file that such an upload makes: the same one however often it is announced. */
  ofUpload(parts: readonly unknown[]): string {
    const upload = createHmac('sha256', this.secret).update(`upload ${JSON.stringify(parts)}`);
    return upload.digest('hex').slice(0, KEY_LENGTH);
  }

  /**
   * Nothing for a key that we did not make, whose time has passed, or whose file is out of reach. Some
   * links only show their files: whoever holds a key of theirs gets a small picture, and no content.
   */
  read(key: string, gives: 'content' | 'small picture'): Access | undefined {
    const [text, signature] = key.split('.');
    if (!text || !isSame(signature, this.sign('key', text))) return undefined;
    const access = JSON.parse(Buffer.from(text, 'base64url').toString('utf8')) as SignedAccess;
    if (!access.fileKey || access.expires <= this.now()) return undefined;
    const file = this.store.files.byKey(access.fileKey);
    if (!file) return undefined;
    // The recycle bin shows its pictures to those who may restore them.
    const isDeleted = file.recycled !== null;
    if (isDeleted && !access.isPicture) return undefined;
    const proof = { ...access.caller.proof, takesContent: gives === 'content' };
    const caller = { ...access.caller, proof };
    const isOpen = this.rights.allows(caller, isDeleted ? 'change' : 'read', file);
    return isOpen ? { ...access, file } : undefined;
  }

  /** Seals what the pages of a link name, for that link alone. */
  sealOf(shareKey: string): string {
    return this.sign('link', shareKey);
  }

  /** One value for all of a user's downloads of a day: browsers keep only one a name. */
  cookieOf(uin: number): string {
    return this.cookieAt(uin, this.today());
  }

  isCookieOf(uin: number, value: string | undefined): boolean {
    return [this.today(), this.today() - 1].some((date) => isSame(value, this.cookieAt(uin, date)));
  }

  private today(): number {
    return Math.floor(this.now() / DAY);
  }

  private cookieAt(uin: number, date: number): string {
    return this.sign('cookie', `${uin} ${date}`);
  }

  private sign(purpose: string, text: string): string {
    return createHmac('sha256', this.secret).update(`${purpose} ${text}`).digest('base64url');
  }
}

/** A secret that a crash has cut short could be guessed, so it counts as none. */
export function readOrMakeSecret(path: string): Buffer {
  const kept = existsSync(path) ? readFileSync(path) : undefined;
  if (kept?.length === SECRET_LENGTH) return kept;
  const secret = randomBytes(SECRET_LENGTH);
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  writeFileSync(path, secret, { mode: 0o600, flush: true });
  return secret;
}

export function isSame(given: string | undefined, expected: string): boolean {
  const bytes = Buffer.from(given ?? '');
  return bytes.length === expected.length && timingSafeEqual(bytes, Buffer.from(expected));
}
