/** A request, an answer or what stands in one. */
interface Message {
  readonly destroyed: boolean;
  once(event: 'close', listener: () => void): unknown;
  destroy(): unknown;
}

interface Held {
  bytes: number;
  since: number;
}

/**
 * What messages keep in memory, or on the disk, while their other end sends or takes them. Beyond
 * `most` bytes the one gives way that has kept the most for the longest: neither very many nor very
 * slow ones end the service, and whoever is quick hardly ever loses.
 */
export class HeldMemory {
  private readonly held = new Map<Message, Held>();
  private total = 0;

  constructor(private readonly most: number) {}

  add(message: Message, bytes: number): void {
    if (message.destroyed) return;
    let held = this.held.get(message);
    if (!held) {
      held = { bytes: 0, since: performance.now() };
      this.held.set(message, held);
      message.once('close', () => this.release(message));
    }
    held.bytes += bytes;
    this.total += bytes;
    while (this.total > this.most && this.held.size > 1) this.endCostliest();
  }

  private endCostliest(): void {
    const now = performance.now();
    const costOf = ({ bytes, since }: Held) => bytes * (now - since);
    const [message] = [...this.held].reduce((worst, each) =>
      costOf(each[1]) > costOf(worst[1]) ? each : worst,
    );
    this.release(message);
    message.destroy();
  }

  private release(message: Message): void {
    this.total -= this.held.get(message)?.bytes ?? 0;
    this.held.delete(message);
  }
}

export const heldMemory = new HeldMemory(256 * 1024 ** 2);
