import { serviceAddress } from './serviceAddress';

/** The address of a picture that shows the text as a QR code. */
export function qrCodeAddress(text: string): string {
  const data = encodeURIComponent(text);
  return serviceAddress(`/php/phpqrcode/qrcode.php?data=${data}&level=5&size=4`);
}
