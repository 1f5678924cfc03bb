// @vitest-environment happy-dom
import { beforeEach, expect, it } from 'vitest';
import { fakeBridge } from '@bridge/fake';
import { stringCipher } from './stringCipher';

/**
 * The cipher asks for the passphrase at each call, so a new one counts at once.
 */
const setPassphrase = (text: string) =>
  Object.assign(window, fakeBridge({ 'env.settings': { recordPassphrase: text } }).globals);

// Also undoes the passphrase that a test has changed.
beforeEach(() => void setPassphrase('abcdefghijklmnopqrstuvwx'));

// The digits are those of `openssl enc -aes-192-cbc -md md5 -nosalt`.
it.each([
  ['', ''],
  ['a1B2c3', '7f26763ad44ccc74a4f23ac676ad39d8'],
  ['口令口令口令', '21fe09bfbc5b364bc8f0021b98c353c8a897299dcc22c254c1e2bcb087d0c6c1'],
])('enciphers "%s" and reads it again', (text, digits) => {
  expect(stringCipher.encrypt(text)).toBe(digits);
  expect(stringCipher.decrypt(digits)).toBe(text);
});

it('reads nothing from what is damaged or of another passphrase', () => {
  const digits = stringCipher.encrypt('a1B2c3');
  setPassphrase('another');
  // The first is proper hexadecimal but fails under the other key; 'xyz' already fails as
  // hexadecimal. `decrypt` answers both with an empty text.
  expect([digits, 'xyz'].map((text) => stringCipher.decrypt(text))).toEqual(['', '']);
});
