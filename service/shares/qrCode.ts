import { encode } from 'uqr';
import { answer, HttpError } from '../http/bodies';
import type { Routes } from '../site/visit';

const LONGEST_DATA = 1024;
const USUAL_DOT = 4;
const LARGEST_DOT = 10;
const QUIET_ZONE = 2;

/** The QR code of `data` as a picture whose dots are `size` pixels wide. */
export const qrRoutes: Routes = {
  async 'GET /php/phpqrcode/qrcode.php'({ response, url: { searchParams } }) {
    const text = searchParams.get('data');
    if (!text || Buffer.byteLength(text) > LONGEST_DATA) {
      throw new HttpError(400, 'This text does not make a QR code');
    }
    const wanted = Math.floor(Number(searchParams.get('size')));
    const dot = wanted >= 1 ? Math.min(wanted, LARGEST_DOT) : USUAL_DOT;
    answer(response, 200, 'image/png', await qrPicture(text, dot));
  },
};

async function qrPicture(text: string, dot: number): Promise<Buffer> {
  const { default: sharp } = await import('sharp');
  const { data, size } = encode(text, { ecc: 'M', border: QUIET_ZONE });
  const shades = Uint8Array.from(data.flat(), (isDark) => (isDark ? 0 : 255));
  return sharp(shades, { raw: { width: size, height: size, channels: 1 } })
    .resize(size * dot, size * dot, { kernel: 'nearest' })
    .png()
    .toBuffer();
}
