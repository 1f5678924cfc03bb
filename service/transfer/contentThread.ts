/*
 * Hands content orders to a worker once that worker has reported for the first time; until then
 * `run` calls `carryOut` itself. Each order sent gets an id under which its promise waits, and the
 * report with the same id settles it. When the link is lost, everything that waits is rejected,
 * and the next order starts over without the worker.
 */
import { WorkerLink } from '@base/worker';
import { carryOut, type Content, type ContentOrder } from './contentFiles';

export interface ContentRequest {
  id: number;
  order: ContentOrder;
}

export type ContentReport = { id: number } & ({ contents: Content[] } | { failure: string });

interface Waiting {
  resolve: (contents: Content[]) => void;
  reject: (reason: Error) => void;
}

/** Digests and writes small contents, many in one go, so that no command waits for that. */
export class ContentThread {
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;
  private state: 'none' | 'starts' | 'works' = 'none';
  private readonly link = new WorkerLink<ContentRequest, ContentReport>(
    'contents',
    (reports) => reports.forEach((report) => this.hear(report)),
    (reason) => this.lose(reason),
  );

  run(order: ContentOrder): Promise<Content[]> {
    if (this.state === 'works') return this.send(order);
    // The first contents take less time than its start.
    if (this.state === 'none') this.send({ body: new Uint8Array(), sizes: [] }).catch(() => {});
    this.state = 'starts';
    return carryOut(order);
  }

  async close(): Promise<void> {
    await this.link.close();
    this.lose(new Error('The service ends'));
  }

  private send(order: ContentOrder): Promise<Content[]> {
    // Ids go on counting after a loss, so a late report can't settle a newer order.
    const id = (this.lastId += 1);
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { resolve, reject });
      this.link.send({ id, order });
    });
  }

  private hear(report: ContentReport): void {
    this.state = 'works';
    const waiting = this.waiting.get(report.id);
    // A report whose id `lose` has already cleared finds nobody here and is dropped.
    this.waiting.delete(report.id);
    if ('contents' in report) waiting?.resolve(report.contents);
    else waiting?.reject(new Error(report.failure));
  }

  private lose(reason: Error): void {
    this.state = 'none';
    for (const { reject } of this.waiting.values()) reject(reason);
    this.waiting.clear();
  }
}
