import { randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { OWN_SERVICE } from '@base/client/chosenService';
import { enviroment } from '@base/client/enviroment';
import { ownServiceAddress, readSettings } from '@base/settings';
import type { LeftSession, LoginType, NetProxyData, Session } from './records';

/** What one service has given. No other gets to see any of it. */
interface Remembered {
  /** Absent when the user did not want to stay signed in. */
  session?: Session;
  /** Who signed in last, to fill in the form. */
  last?: { login_type: LoginType; account: string };
  /** Sessions that the user has left, until the service has answered that they are over. */
  left?: LeftSession[];
  /** The user left their account and has not been asked for another one yet. */
  isSwitching?: boolean;
  machine?: string;
}

interface Content extends Remembered {
  /** Whose all that is. */
  service?: string;
  /** It is the one that the client starts on this machine, whose port may change. */
  isOwn?: boolean;
  others?: Record<string, Remembered>;
  proxy?: NetProxyData;
}

/** What outlives the program, in a file that only this user can read. Never a password of an account. */
export class Memory {
  private content: Content;

  constructor(
    private readonly path = join(enviroment.localPath, 'login', 'session.json'),
    service = readSettings().serviceAddress,
  ) {
    this.content = turnTo(service, readContent(path));
  }

  get session(): Session | undefined {
    return this.content.session;
  }

  get last(): Content['last'] {
    return this.content.last;
  }

  get proxy(): NetProxyData | undefined {
    return this.content.proxy;
  }

  /** A secret by which the service knows this machine again; made at its first use. */
  get machine(): string {
    if (!this.content.machine) this.write({ machine: randomBytes(32).toString('base64url') });
    return this.content.machine!;
  }

  remember(session: Session, staySignedIn: boolean): void {
    const { login_type, account } = session;
    this.write({ session: staySignedIn ? session : undefined, last: { login_type, account } });
  }

  forgetSession(): void {
    this.write({ session: undefined });
  }

  get left(): LeftSession[] {
    return this.content.left ?? [];
  }

  /** Nobody can go on with the session, but its refresh ticket stays for the service to end it. */
  leave({ uin, refresh_ticket }: LeftSession): void {
    this.write({ session: undefined, left: [...this.left, { uin, refresh_ticket }] });
  }

  forgetLeft({ refresh_ticket }: LeftSession): void {
    this.write({ left: this.left.filter((left) => left.refresh_ticket !== refresh_ticket) });
  }

  /** The next sign-in asks who it is for. */
  switchAccount(): void {
    this.write({ isSwitching: true });
  }

  /** Whether the user wants to be asked; true only once. */
  takeSwitch(): boolean {
    const { isSwitching = false } = this.content;
    if (isSwitching) this.write({ isSwitching: undefined });
    return isSwitching;
  }

  setProxy(proxy: NetProxyData): void {
    this.write({ proxy });
  }

  /** On a full disk the program goes on with what it knows; the next start may ask the user again. */
  private write(changes: Content): void {
    this.content = { ...this.content, ...changes };
    const written = `${this.path}.${process.pid}`;
    try {
      mkdirSync(dirname(this.path), { recursive: true, mode: 0o700 });
      writeFileSync(written, JSON.stringify(this.content), { mode: 0o600 });
      renameSync(written, this.path);
    } catch (error) {
      console.error('The session could not be written down:', error);
    }
  }
}

function turnTo(service: string, content: Content): Content {
  const own = ownServiceAddress(readSettings().applicationData);
  // Earlier versions named none.
  const {
    service: former = own,
    isOwn = former === own,
    others = {},
    proxy,
    ...remembered
  } = content;
  const [left, entered] = [isOwn ? OWN_SERVICE : former, service === own ? OWN_SERVICE : service];
  const place = { service, isOwn: entered === OWN_SERVICE };
  if (left === entered) return { ...content, ...place };
  const { [service]: byAddress, [entered]: known = byAddress, ...rest } = others;
  // The form may show the name; whoever signs in decides whether it is sent.
  const { last } = remembered;
  return { last, ...known, ...place, others: { ...rest, [left]: remembered }, proxy };
}

/** A file that is missing or damaged is as good as none: the user signs in again. */
function readContent(path: string): Content {
  try {
    const content: unknown = JSON.parse(readFileSync(path, 'utf8'));
    return typeof content === 'object' && content ? (content as Content) : {};
  } catch {
    return {};
  }
}
