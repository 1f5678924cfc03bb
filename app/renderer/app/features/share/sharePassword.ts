export const PASSWORD_LENGTH = 6;

/** None of them is mistaken for another. Their number divides 256, so all are drawn equally often. */
const SIGNS = '23456789abcdefghijkmnpqrstuvwxyz';

export function randomPassword(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(PASSWORD_LENGTH));
  const password = [...bytes].map((byte) => SIGNS[byte % SIGNS.length]).join('');
  return /^\d+$/.test(password) ? randomPassword() : password;
}

export function isSharePassword(text: string): boolean {
  return /^[a-z\d]{6}$/i.test(text);
}

/** What is copied and mailed. */
export function linkText(address: string, password: string): string {
  return password ? `链接：${address} 密码：${password}` : address;
}
