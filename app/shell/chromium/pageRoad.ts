import { randomBytes } from 'node:crypto';
import type { PageNote, PageRequest, PageSettings } from '../page/desktop';
import { ObjectHost, type Roots } from '../remote/objectHost';
import type { Answer, Delivery, Question, Wire } from '../remote/wire';
import { QUESTION_PATH } from './pageRequests';

export interface PageRoadOptions {
  /** Without it the page can only send messages. */
  roots?: Roots;
  ask: (channel: string, args: unknown[]) => unknown;
  note: (note: PageNote) => void;
  evaluate: (script: string) => void;
  /** A note could not be dealt with. */
  failed: (error: unknown) => void;
}

/** One receipt serves all notes of so many milliseconds. */
const RECEIPT_DELAY = 50;
const NO_ACCESS = 'This window has no access to remote objects';

/** The two ways between a window's page and the main process: questions, and messages either way. */
export class PageRoad {
  readonly settings: Omit<PageSettings, 'accelerators'> = {
    binding: `shell${randomBytes(8).toString('hex')}`,
    questionPath: QUESTION_PATH,
  };
  private visit = '';
  /** Of documents that were answered and have not spoken yet. */
  private announced: string[] = [];
  private notesTaken = 0;
  private receipt?: NodeJS.Timeout;
  private objects?: ObjectHost;
  private outgoing: Delivery[] = [];

  constructor(private readonly options: PageRoadOptions) {}

  /** For the next document: nobody else is heard once it has spoken. */
  announceVisit(): string {
    const visit = randomBytes(16).toString('hex');
    this.announced.push(visit);
    return visit;
  }

  /** Answers a question's text; a question that can't be read is answered with an error. */
  answer(text: string): string {
    try {
      const { question } = this.open<{ question: Question }>(text);
      return JSON.stringify(this.resolve(question));
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      return JSON.stringify({ error: failure(message) });
    }
  }

  /** Takes what the page says without waiting. Answers false for what the page can't have sent. */
  take(text: string): boolean {
    try {
      this.open(text);
    } catch {
      return false;
    }
    this.receipt ??= setTimeout(() => {
      this.receipt = undefined;
      this.deliver({ kind: 'taken', visit: this.visit, count: this.notesTaken });
    }, RECEIPT_DELAY).unref();
    return true;
  }

  /** Everything that is said in one turn travels together. */
  deliver(delivery: Delivery): void {
    if (this.outgoing.push(delivery) > 1) return;
    setImmediate(() => {
      const text = JSON.stringify(JSON.stringify(this.outgoing));
      this.outgoing = [];
      this.options.evaluate(`globalThis.__desktop?.deliver(${text})`);
    });
  }

  end(): void {
    this.objects?.end();
    this.objects = undefined;
  }

  private resolve(question: Question): Answer {
    if (question.kind === 'ask') {
      if (typeof question.channel !== 'string' || !Array.isArray(question.args)) {
        throw new TypeError('A question needs a channel and arguments');
      }
      return { value: this.options.ask(question.channel, question.args) as Wire };
    }
    if (!this.objects) throw new Error(NO_ACCESS);
    return this.objects.answer(question);
  }

  /** Deals with the notes that came along, each only once: they may come both ways. */
  private open<Content>(text: string): Content {
    const request = JSON.parse(text) as PageRequest & Content;
    if (!request.visit || request.visit !== this.visit) this.begin(request.visit);
    const { first, notes = [] } = request;
    for (const note of notes.slice(Math.max(this.notesTaken - first, 0))) {
      this.notesTaken += 1;
      this.takeNote(note);
    }
    return request;
  }

  /** What goes wrong with one note is no matter of the next, nor of the question behind it. */
  private takeNote(note: PageNote): void {
    try {
      if (note.kind === 'release') this.objects?.release(note.objects);
      else if (note.kind !== 'post') this.options.note(note);
      else if (this.objects) this.objects.post(note.promise, note.call);
      else this.deliver({ kind: 'settle', id: note.promise, error: failure(NO_ACCESS) });
    } catch (error) {
      this.options.failed(error);
    }
  }

  /** The first word of a newly loaded page ends what the former one held. */
  private begin(visit: string): void {
    const place = this.announced.indexOf(visit);
    if (place < 0) throw new Error('Not the page of this window');
    this.announced = this.announced.slice(place + 1);
    this.visit = visit;
    this.notesTaken = 0;
    this.objects?.end();
    if (!this.options.roots) return;
    this.objects = new ObjectHost(this.options.roots, (delivery) => this.deliver(delivery));
  }
}

function failure(message: string): Wire {
  return { $: 'error', name: 'Error', message, fields: {} };
}
