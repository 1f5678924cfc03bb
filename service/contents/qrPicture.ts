import sharp from 'sharp';
import { encode } from 'uqr';

const QUIET_ZONE = 2;

/** The QR code of the text as a PNG picture whose dots are `dot` pixels wide. */
export async function qrPicture(text: string, dot: number): Promise<Uint8Array> {
  const { data, size } = encode(text, { ecc: 'M', border: QUIET_ZONE });
  const shades = Uint8Array.from(data.flat(), (isDark) => (isDark ? 0 : 255));
  return sharp(shades, { raw: { width: size, height: size, channels: 1 } })
    .resize(size * dot, size * dot, { kernel: 'nearest' })
    .png()
    .toBuffer();
}
