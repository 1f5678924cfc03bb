import { open, stat } from 'node:fs/promises';
import exifr from 'exifr';

interface PictureFile {
  input: string;
  size: number;
  subarray(start: number, length: number, isNew: true): { dataView: DataView };
}

/**
 * The package leaves files open that it can't make out, and Node.js 26 ends the program for that. So each
 * part is read from a file of our own.
 */
Object.assign((exifr.fileReaders.get('fs') as { prototype: object }).prototype, {
  async open(this: PictureFile) {
    this.size = (await stat(this.input)).size;
  },
  async _readChunk(this: PictureFile, start: number, length: number) {
    const chunk = this.subarray(start, Math.min(length, this.size - start), true);
    const file = await open(this.input);
    try {
      await file.read(chunk.dataView, 0, chunk.dataView.byteLength, start);
    } finally {
      await file.close();
    }
    return chunk;
  },
});

export default exifr;
