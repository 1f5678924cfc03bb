import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';

const CIPHER = 'aes-256-gcm';

export type Sealed = [nonce: Buffer, content: Buffer, tag: Buffer];

/** Makes a content unreadable to whoever reads the database, but does not have the key of 32 bytes. */
export function seal(key: Buffer, content: Uint8Array | string): Sealed {
  const nonce = randomBytes(12);
  const cipher = createCipheriv(CIPHER, key, nonce);
  const sealed = Buffer.concat([cipher.update(content), cipher.final()]);
  return [nonce, sealed, cipher.getAuthTag()];
}

/** Throws when it was sealed with another key. */
export function unseal(key: Buffer, [nonce, content, tag]: Sealed): Buffer {
  const decipher = createDecipheriv(CIPHER, key, nonce, { authTagLength: 16 }).setAuthTag(tag);
  return Buffer.concat([decipher.update(content), decipher.final()]);
}
