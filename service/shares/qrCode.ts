import { answer, HttpError } from '../http/bodies';
import type { Routes } from '../site/visit';
import { qrPicture } from './qrPicture';

const LONGEST_DATA = 1024;
const USUAL_DOT = 4;
const LARGEST_DOT = 10;

/** The QR code of `data` as a picture whose dots are `size` pixels wide. */
export const qrRoutes: Routes = {
  'GET /php/phpqrcode/qrcode.php'({ response, url: { searchParams } }) {
    const text = searchParams.get('data');
    if (!text || Buffer.byteLength(text) > LONGEST_DATA) {
      throw new HttpError(400, 'This text does not make a QR code');
    }
    const wanted = Math.floor(Number(searchParams.get('size')));
    const dot = wanted >= 1 ? Math.min(wanted, LARGEST_DOT) : USUAL_DOT;
    answer(response, 200, 'image/png', qrPicture(text, dot));
  },
};
