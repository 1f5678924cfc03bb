import type { IncomingMessage } from 'node:http';
import { MessageChannel } from 'node:worker_threads';
import { takeBody } from '../http/bodies';
import { heldMemory } from '../http/heldMemory';

const MOST_KEPT = 16;

const nowhere = new MessageChannel().port1;
nowhere.close();

/** Memory handed to a closed port is free at once, and the next chunk gets it instead of fresh pages. */
function release({ buffer, length }: Buffer): void {
  if (buffer instanceof ArrayBuffer && buffer.byteLength === length) {
    nowhere.postMessage(null, [buffer]);
  }
}

/** Lends the memory for blocks: fresh memory for each costs more than all else that is done with it. */
export class BlockBuffers {
  private readonly free: Buffer[] = [];

  constructor(private readonly size: number) {}

  /** The block's bytes hold until `use` has ended. A longer body is refused. */
  async withBody<Result>(
    request: IncomingMessage,
    use: (block: Buffer) => Promise<Result>,
  ): Promise<Result> {
    const buffer = this.free.pop() ?? Buffer.allocUnsafeSlow(this.size);
    try {
      heldMemory.add(request, this.size);
      let length = 0;
      await takeBody(request, this.size, (chunk) => {
        length += chunk.copy(buffer, length);
        release(chunk);
      });
      return await use(buffer.subarray(0, length));
    } finally {
      if (this.free.length < MOST_KEPT) this.free.push(buffer);
    }
  }
}
