/** Mobile numbers of China are written with and without it. */
const CODE_OF_CHINA = /^(\+|00)86(?=1\d{10}$)/;

/** The same text for all ways in which people write a phone number. */
export function plainPhoneNumber(text: string): string {
  return text.replace(/[ ().-]/g, '').replace(CODE_OF_CHINA, '');
}
