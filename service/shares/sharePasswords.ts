import { createCipheriv, createDecipheriv, createHmac, randomBytes } from 'node:crypto';
import type { Share } from '../store/shares';
import { readOrMakeSecret } from '../transfer/accessKeys';

const CIPHER = 'aes-256-gcm';

/** Keeps the passwords of links unreadable in the database. */
export class SharePasswords {
  private readonly secret: Buffer;

  constructor(secretPath: string) {
    this.secret = readOrMakeSecret(secretPath);
  }

  seal(password: string): string {
    const nonce = randomBytes(12);
    const cipher = createCipheriv(CIPHER, this.derive('seal'), nonce);
    const sealed = Buffer.concat([cipher.update(password), cipher.final()]);
    return [nonce, sealed, cipher.getAuthTag()].map((part) => part.toString('base64url')).join('.');
  }

  /** Empty for a link without one, and after the secret was lost: its maker then sets a new one. */
  of({ sealed_password }: Share): string {
    if (!sealed_password) return '';
    const [nonce, sealed, tag] = sealed_password.split('.').map((p) => Buffer.from(p, 'base64url'));
    const decipher = createDecipheriv(CIPHER, this.derive('seal'), nonce).setAuthTag(tag);
    try {
      return Buffer.concat([decipher.update(sealed), decipher.final()]).toString();
    } catch {
      return '';
    }
  }

  /** What a browser keeps in place of the password; it ends when that changes. */
  passOf({ key, password_version }: Share): string {
    return this.derive(`pass ${key} ${password_version}`).toString('base64url');
  }

  private derive(purpose: string): Buffer {
    return createHmac('sha256', this.secret).update(purpose).digest();
  }
}
