import { createHmac } from 'node:crypto';
import { seal, unseal, type Sealed } from '../store/sealing';
import type { Share } from '../store/shares';
import { readOrMakeSecret } from '../transfer/accessKeys';

/** Keeps the passwords of links unreadable in the database. */
export class SharePasswords {
  private readonly secret: Buffer;

  constructor(secretPath: string) {
    this.secret = readOrMakeSecret(secretPath);
  }

  seal(password: string): string {
    const parts = seal(this.derive('seal'), password);
    return parts.map((part) => part.toString('base64url')).join('.');
  }

  /** Empty for a link without one, and after the secret was lost: its maker then sets a new one. */
  of({ sealed_password }: Share): string {
    if (!sealed_password) return '';
    const parts = sealed_password.split('.').map((part) => Buffer.from(part, 'base64url'));
    try {
      return unseal(this.derive('seal'), parts as Sealed).toString();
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
