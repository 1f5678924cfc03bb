/**
 * Decides what may be entered as a new password, a phone number or a mail address.
 */
export const LONGEST_PASSWORD = 16;
const SHORTEST_PASSWORD = 4;

/**
 * Seven to eleven digits in all: the 1, one from 3 to 9, then five to nine more.
 */
const PHONE = /^1[3-9]\d{5,9}$/;
const MAIL = /^[a-z\d]([a-z\d._-]*[a-z\d])?@([a-z\d][a-z\d-]*[a-z\d]\.){1,63}[a-z\d]+$/;

export function hasPasswordLength({ length }: string): boolean {
  return length >= SHORTEST_PASSWORD && length <= LONGEST_PASSWORD;
}

export function isNewPassword(pwd1: string, pwd2: string): boolean {
  // Filtering turns `ab cd` into `abcd`, which differs from the entry, so it is refused.
  return pwd1 === pwd2 && hasPasswordLength(pwd1) && pwd1 === lettersAndDigits(pwd1);
}

export function lettersAndDigits(text: string): string {
  return text.replace(/[^A-Za-z\d]/g, '');
}

export const isPhone = (text: string): boolean => PHONE.test(text);
export const isMail = (text: string): boolean => MAIL.test(text);
