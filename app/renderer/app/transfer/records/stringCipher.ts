import { cbc } from '@noble/ciphers/aes.js';
import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, concatBytes, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';
import { pageSetting } from '@shared/base/pageSetting';

const KEY_BYTES = 24;
const VECTOR_BYTES = 16;

/** Keeps short texts unreadable in stored data. The passphrase is a setting. */
export const stringCipher = {
  encrypt(text?: string): string {
    return text ? bytesToHex(cipher().encrypt(utf8ToBytes(text))) : '';
  },

  /** Empty for what was not enciphered under this passphrase. */
  decrypt(digits: string): string {
    try {
      return new TextDecoder('utf-8', { fatal: true }).decode(cipher().decrypt(hexToBytes(digits)));
    } catch {
      return '';
    }
  },
};

/** AES-192 in CBC mode; key and vector as EVP_BytesToKey makes them with MD5 and no salt. */
function cipher() {
  const passphrase = utf8ToBytes(pageSetting('recordPassphrase'));
  let bytes: Uint8Array = md5(passphrase);
  while (bytes.length < KEY_BYTES + VECTOR_BYTES) {
    bytes = concatBytes(bytes, md5(concatBytes(bytes.subarray(-md5.outputLen), passphrase)));
  }
  return cbc(bytes.slice(0, KEY_BYTES), bytes.slice(KEY_BYTES, KEY_BYTES + VECTOR_BYTES));
}
