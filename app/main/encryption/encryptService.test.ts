/*
 * Encrypts with a fresh RSA key pair and a fixed clock, then decrypts with the private key to
 * compare the exact JSON inside.
 */
import { constants, generateKeyPairSync, privateDecrypt } from 'node:crypto';
import { expect, it } from 'vitest';
import { EncryptService } from './encryptService';

it('makes safe keys that only the service can read', () => {
  const { publicKey, privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 });
  const body = publicKey.export({ type: 'spki', format: 'der' }).toString('base64');
  const service = new EncryptService(() => 1_700_000_000_999);
  const read = (safeKey: string) => {
    // Without padding mode the whole block comes back, so the leading bytes 00 02 can be checked.
    // The text starts after the next zero byte, which ends the random filler.
    const key = { key: privateKey, padding: constants.RSA_NO_PADDING };
    const padded = privateDecrypt(key, Buffer.from(safeKey, 'hex'));
    expect(padded.subarray(0, 2).toString('hex')).toBe('0002');
    return padded.subarray(padded.indexOf(0, 2) + 1).toString('utf8');
  };

  const safeKey = service.encrypt(body, 10001, '密码 é');
  // A 2048-bit key gives 256 bytes, thus 512 hex digits. The random filler makes each result
  // differ.
  expect(safeKey).toMatch(/^[0-9a-f]{512}$/);
  expect(service.encrypt(body, 10001, '密码 é')).not.toBe(safeKey);
  // printf '密码 é10001' | sha1sum
  expect(read(safeKey)).toBe(
    '{"password":"2e773da09439e022052a5c589061ef1189e56436","uin":"10001","time":"1700000000"}',
  );
  expect(read(service.encrypt(body, '10001', '密码 é'))).toBe(read(safeKey));
});
