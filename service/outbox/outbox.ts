import { randomBytes } from 'node:crypto';
import { mkdir, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { plainPhoneNumber } from '@base/plainPhoneNumber';
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import type { DayCounts } from '../store/dayCounts';

export interface Mail {
  /** Without one, the service itself writes. */
  from?: string;
  to: string[];
  subject: string;
  text: string;
}

export interface Post {
  /** Rejects when the mail was not taken. */
  sendMail(mail: Mail): Promise<void>;
  sendText(phoneNumber: string, text: string): Promise<void>;
}

const RECEIVERS = 'receivers';
const MAIL_ADDRESS = /^[\w.!#$%&'*+/=?^`{|}~-]+@[a-z\d-]+(\.[a-z\d-]+)+$/i;

export function isMailAddress(text: string): boolean {
  return text.length <= 254 && MAIL_ADDRESS.test(text);
}

/** As people write it, with signs between the digits, and from abroad with a "+". */
export function isPhoneNumber(text: string): boolean {
  return text.length <= 30 && /^\+?\d{7,15}$/.test(plainReceiver(text));
}

/** The same text for all ways to write a phone number or a mail address. */
export function plainReceiver(text: string): string {
  return text.includes('@') ? text.toLowerCase() : plainPhoneNumber(text);
}

/**
 * What the service sends to people. Each message becomes a text file in a folder that only whoever
 * runs the service can read; mail goes to `mailServer` instead where that names one (`smtp://…`).
 */
export class Outbox {
  constructor(
    readonly folder: string,
    private readonly settings: {
      mailServer?: string;
      /** To how many receivers an account may write on one day. */
      mostADay: number;
      counts: Pick<DayCounts, 'of' | 'add'>;
      sender(): string;
      now(): number;
    },
  ) {}

  /** Mail stays in the folder. */
  get holdsMail(): boolean {
    return !this.settings.mailServer;
  }

  /** The way in for all that goes out: it counts for the account that causes it, before it is sent. */
  postFor(uin: number, receivers: number): Post {
    const { counts, mostADay } = this.settings;
    // An invitation by a link sends nothing.
    const isAllowed = receivers === 0 || counts.of(uin, RECEIVERS) + receivers <= mostADay;
    if (!isAllowed) throw new Refusal(resultCodes.tooMuchSent);
    if (receivers > 0) counts.add(uin, RECEIVERS, receivers);
    return {
      sendMail: (mail) => this.sendMail(mail),
      sendText: (phoneNumber, text) => this.keep('text', { To: plainReceiver(phoneNumber) }, text),
    };
  }

  private async sendMail({
    from = this.settings.sender(),
    to,
    subject,
    text,
  }: Mail): Promise<void> {
    if (to.length === 0 || !to.every(isMailAddress)) throw new Error('Not a mail address');
    const { mailServer } = this.settings;
    if (!mailServer) {
      return this.keep('mail', { From: from, To: to.join(', '), Subject: subject }, text);
    }
    const { createTransport } = await import('nodemailer');
    const patience = { connectionTimeout: 10_000, greetingTimeout: 10_000, socketTimeout: 20_000 };
    await createTransport({ url: mailServer, ...patience }).sendMail({ from, to, subject, text });
  }

  /** The names of the files sort by time. */
  private async keep(kind: string, head: Record<string, string>, text: string): Promise<void> {
    const time = new Date(this.settings.now()).toISOString().replace(/[:.]/g, '-');
    const path = join(this.folder, `${time}-${kind}-${randomBytes(4).toString('hex')}`);
    const lines = Object.entries(head).map(([name, value]) => `${name}: ${oneLine(value)}`);
    await mkdir(this.folder, { recursive: true, mode: 0o700 });
    await writeFile(`${path}.part`, [...lines, '', text, ''].join('\n'), { mode: 0o600 });
    await rename(`${path}.part`, `${path}.txt`);
  }
}

function oneLine(text: string): string {
  return text.replace(/[\r\n]+/g, ' ');
}
