import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { commandNumbers, type CommandName } from '@protocol';
import { answer } from '../http/bodies';

/** What goes wrong with a request. */
export type Fault =
  /** The command is refused with this code and not carried out. */
  | { kind: 'refuse'; code: number }
  /** Everything takes this many milliseconds longer. */
  | { kind: 'delay'; milliseconds: number }
  /** It is not carried out before the promise has settled, or the client would soon give it up. */
  | { kind: 'hold'; until: Promise<unknown> }
  /** The connection ends before the request is carried out. */
  | { kind: 'cut' }
  /** The request is carried out, but the connection ends instead of the answer. */
  | { kind: 'lose answer' }
  /** The answer that the same request got the time before comes once more. */
  | { kind: 'stale answer' };

/** A command's name, or the beginning of a path such as `/upload`. */
export type FaultTarget = CommandName | `/${string}`;

const LONGEST_HOLD = 15_000;

interface PlannedFault {
  path: string;
  fault: Fault;
  times: number;
}

interface OldAnswer {
  headers: Record<string, string>;
  body: Uint8Array;
}

/**
 * Makes the service fail on demand. Tests hand `intercept` to the service that they start; a
 * normal start knows nothing of it.
 */
export class Faults {
  private planned: PlannedFault[] = [];
  private readonly oldAnswers = new Map<string, OldAnswer>();

  /** The next `times` requests of the target go wrong; faults planned earlier come first. */
  plan(target: FaultTarget, fault: Fault, times = 1): void {
    const path = target.startsWith('/')
      ? target
      : `/command/${commandNumbers[target as CommandName]}`;
    this.planned.push({ path, fault, times });
  }

  /** The target's next requests are held until the function is called that this one answers. */
  hold(target: FaultTarget, times = Infinity): () => void {
    let letGo = () => {};
    const held: Fault = { kind: 'hold', until: new Promise<void>((resolve) => (letGo = resolve)) };
    this.plan(target, held, times);
    return () => {
      this.planned = this.planned.filter(({ fault }) => fault !== held);
      letGo();
    };
  }

  clear(): void {
    this.planned = [];
  }

  readonly intercept = async (
    request: IncomingMessage,
    response: ServerResponse,
  ): Promise<boolean> => {
    const fault = this.take(request.url ?? '');
    switch (fault?.kind) {
      case 'refuse':
        request.resume();
        answer(response, 200, 'application/x-protobuf', new Uint8Array(), {
          'x-ret': String(fault.code),
        });
        return true;
      case 'cut':
        request.destroy();
        return true;
      case 'lose answer':
        response.write = () => true;
        response.end = () => response.destroy();
        return false;
      case 'delay':
        await wait(fault.milliseconds);
        return false;
      case 'hold':
        await Promise.race([fault.until, wait(LONGEST_HOLD, undefined, { ref: false })]);
        return false;
      case 'stale answer': {
        const old = this.oldAnswers.get(keyOf(request));
        if (!old) return false;
        request.resume();
        answer(response, 200, 'application/x-protobuf', old.body, old.headers);
        return true;
      }
      default:
        this.rememberAnswer(request, response);
        return false;
    }
  };

  private take(address: string): Fault | undefined {
    const planned = this.planned.find(({ path }) => address.startsWith(path));
    if (!planned) return undefined;
    planned.times -= 1;
    if (planned.times === 0) this.planned.splice(this.planned.indexOf(planned), 1);
    return planned.fault;
  }

  private rememberAnswer(request: IncomingMessage, response: ServerResponse): void {
    if (!request.url?.startsWith('/command/')) return;
    const parts: Uint8Array[] = [];
    const write = response.write.bind(response) as (part: Uint8Array) => boolean;
    response.write = ((part: Uint8Array) => {
      parts.push(part);
      return write(part);
    }) as typeof response.write;
    const end = response.end.bind(response) as (part?: Uint8Array) => ServerResponse;
    response.end = ((part?: Uint8Array) => {
      const body = Buffer.concat(part ? [...parts, part] : parts);
      const headers = { 'x-ret': String(response.getHeader('x-ret') ?? 0) };
      this.oldAnswers.set(keyOf(request), { headers, body });
      return end(part);
    }) as typeof response.end;
  }
}

/** Requests of one user for one command count as the same. */
function keyOf(request: IncomingMessage): string {
  const [, uin] = (request.headers.authorization ?? '').split(' ');
  return `${request.url} ${uin}`;
}
