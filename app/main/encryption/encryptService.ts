import { constants, createHash, publicEncrypt } from 'node:crypto';

/** Proves a safebox password to the service without sending it in the clear. */
export class EncryptService {
  constructor(private readonly now_: () => number = Date.now) {}

  /**
   * The safe key of a password. `publicKey` is the Base64 body of an RSA public key
   * (SubjectPublicKeyInfo), without marker lines.
   */
  encrypt(publicKey: string, uin: number | string, password: string): string {
    const digest = createHash('sha1').update(`${password}${uin}`, 'utf8').digest('hex');
    const proof = JSON.stringify({
      password: digest,
      uin: String(uin),
      time: String(Math.floor(this.now_() / 1000)),
    });
    const key = { key: pem(publicKey), padding: constants.RSA_PKCS1_PADDING };
    return publicEncrypt(key, Buffer.from(proof, 'utf8')).toString('hex');
  }
}

function pem(body: string): string {
  const lines = body.match(/.{1,64}/g) ?? [];
  return ['-----BEGIN PUBLIC KEY-----', ...lines, '-----END PUBLIC KEY-----', ''].join('\n');
}
