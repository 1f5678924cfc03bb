import { crc32, deflateSync } from 'node:zlib';
import { encode } from 'uqr';

const QUIET_ZONE = 2;
const PNG = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1');

/** The QR code of the text as a PNG picture whose dots are `dot` pixels wide. */
export function qrPicture(text: string, dot: number): Buffer {
  const { data, size } = encode(text, { ecc: 'M', border: QUIET_ZONE });
  const width = size * dot;
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(width, 4);
  header.writeUInt8(1, 8);
  const lines = data.flatMap((dots) => Array<Buffer>(dot).fill(lineOf(dots, dot)));
  return Buffer.concat([
    PNG,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.concat(lines))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

/** A bit for each pixel, set where it is white, behind a byte that says that they are plain. */
function lineOf(dots: boolean[], dot: number): Buffer {
  const line = Buffer.alloc(1 + Math.ceil((dots.length * dot) / 8));
  for (let x = 0; x < dots.length * dot; x += 1) {
    if (!dots[Math.floor(x / dot)]) line[1 + (x >> 3)] |= 0x80 >> (x & 7);
  }
  return line;
}

function chunk(name: string, content: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(name), content]);
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(content.length);
  check.writeUInt32BE(crc32(named));
  return Buffer.concat([length, named, check]);
}
