import { EventEmitter } from 'node:events';
import type { SdkError } from '@bridge/records';
import { logger } from '../common';

/**
 * The result of a listing, whose continuation may be called several times: with the local
 * database's answer and then with the server's.
 *
 * Values and errors arrive in the order in which they were set, however many wait when `then` is
 * called. Each is delivered once, on a later turn; only when two values wait at `then` does the
 * first arrive during the call.
 */
export class SdkReadbale<Value> extends EventEmitter {
  readonly buffer: Value[] = [];
  private readonly heldErrors_: SdkError[] = [];
  private underWay_ = 0;

  setValue(value: Value): void {
    this.buffer.push(value);
    this.emit('data');
  }

  /** Without a listener the error waits for the first one. */
  error(error: SdkError): void {
    this.heldErrors_.push(error);
    this.deliverErrors_();
  }

  /** Marks it as an object that a copy would spoil. */
  nocopy(): true {
    return true;
  }

  strike(): void {
    if (this.buffer.length > 0) this.emit('data');
  }

  then(received: (value: Value) => void, failed?: (error: SdkError) => void): this {
    this.on('data', () => this.deliver_(received));
    if (failed) this.on('failed', failed);
    this.strike();
    this.deliverErrors_();
    return this;
  }

  private deliver_(received: (value: Value) => void): void {
    while (this.buffer.length > 0) {
      const isFirstOfTwo = this.buffer.length === 2 && this.underWay_ === 0;
      const value = this.buffer.shift() as Value;
      if (isFirstOfTwo) call(received, value);
      else this.later_(() => call(received, value));
    }
  }

  /** An error stays behind the values that were set before it. */
  private deliverErrors_(): void {
    if (this.listenerCount('failed') === 0) return;
    for (const error of this.heldErrors_.splice(0)) {
      if (this.underWay_ === 0) this.emit('failed', error);
      else this.later_(() => this.emit('failed', error));
    }
  }

  private later_(deliver: () => void): void {
    this.underWay_ += 1;
    setTimeout(() => {
      this.underWay_ -= 1;
      deliver();
    }, 0);
  }
}

function call<Value>(received: (value: Value) => void, value: Value): void {
  const started = Math.round(performance.now());
  logger.trace(`callback data start ${started}`);
  received(value);
  const ended = Math.round(performance.now());
  logger.trace(`call back data cost${ended - started},time${ended}`);
}
