import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

export const SHORTEST = 6;
export const LONGEST = 16;

/** All of an independent password that ever leaves its dialog. */
export function digestOf(password: string): string {
  return bytesToHex(md5(utf8ToBytes(password)));
}

/** Why a first password can't be taken; empty when it can. */
export function faultOfFirst(password: string, repeated: string): string {
  if (password !== repeated) return '两次输入的密码不一致';
  if (!password) return '密码为空';
  if (password.length < SHORTEST) return '密码长度小于6位';
  return password.length > LONGEST ? '密码长度不能大于16位' : '';
}

/** The same for one that replaces another. */
export function faultOfNext(password: string, repeated: string): string {
  if (password.length < SHORTEST) return '密码长度不能小于6位';
  if (password.length > LONGEST) return '密码长度不能大于16位';
  return password === repeated ? '' : '两次输入的新密码不一致';
}
