import { setImmediate as nextTurn } from 'node:timers/promises';
import { askerOf } from '../asker';
import { FairTurns } from '../fairTurns';
import { answer, HttpError } from '../http/bodies';
import type { Routes } from '../site/visit';
import { qrPicture } from './qrPicture';

/** Bytes of an address whose host has the longest name that there can be. */
const LONGEST_LINK = 320;
const USUAL_DOT = 4;
const LARGEST_DOT = 10;
/** Drawing takes some milliseconds, so everybody else has their turn between two codes. */
const turns = new FairTurns(1);

/** The QR code of `data` as a picture whose dots are `size` pixels wide. */
export const qrRoutes: Routes = {
  async 'GET /php/phpqrcode/qrcode.php'({ request, response, url: { searchParams } }) {
    const text = searchParams.get('data');
    if (!text || Buffer.byteLength(text) > LONGEST_LINK) {
      throw new HttpError(400, 'This text does not make a QR code');
    }
    const wanted = Math.floor(Number(searchParams.get('size')));
    const dot = wanted >= 1 ? Math.min(wanted, LARGEST_DOT) : USUAL_DOT;
    await turns.run(askerOf(undefined, request), () => nextTurn());
    answer(response, 200, 'image/png', qrPicture(text, dot));
  },
};
