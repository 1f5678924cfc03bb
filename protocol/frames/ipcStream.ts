import { Writable } from 'node:stream';
import { FRAME_HEADER_LENGTH } from './ipcMessage';

/** Room for the paths of many thousand chosen files; more can't be an honest frame. */
const LONGEST_FRAME = 16 * 1024 * 1024;

type State = 'INIT' | 'LENGTH' | 'RECEIVE';

/**
 * Puts the frames of one connection together again, however the stream cut them. Emits "data" with
 * the bytes of each whole frame. A length that no frame can have ends the stream with an error.
 */
export class IPCStream extends Writable {
  private state: State = 'INIT';
  private readonly lengthBytes = Buffer.alloc(4);
  private announced = 0;
  private gathered = 0;
  private pieces: Buffer[] = [];

  override _write(chunk: Buffer, _encoding: string, done: (error?: Error) => void): void {
    let position = 0;
    while (position < chunk.length) {
      if (this.state === 'INIT') {
        this.pieces = [];
        this.gathered = 0;
        this.state = 'LENGTH';
      } else if (this.state === 'LENGTH') {
        this.lengthBytes[this.gathered++] = chunk[position++]!;
        if (this.gathered < 4) continue;
        this.announced = this.lengthBytes.readUInt32LE();
        if (this.announced < FRAME_HEADER_LENGTH || this.announced > LONGEST_FRAME) {
          done(new RangeError(`No frame is ${this.announced} bytes long`));
          return;
        }
        this.pieces.push(Buffer.from(this.lengthBytes));
        this.state = 'RECEIVE';
      } else {
        const piece = chunk.subarray(position, position + this.announced - this.gathered);
        this.pieces.push(piece);
        this.gathered += piece.length;
        position += piece.length;
        if (this.gathered < this.announced) continue;
        this.state = 'INIT';
        this.emit('data', Buffer.concat(this.pieces));
      }
    }
    done();
  }
}
