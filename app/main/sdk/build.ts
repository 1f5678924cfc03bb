import type { ServiceRecord } from '../../bridge/records';
import type { NativeRecord, NativeRecordClass } from '../../native/sdk/core';
import type { SDKRequest } from './sdkRequest';

/** The methods that `build` makes: a request record in, the answer's record out. */
export type BuiltMethods<Names extends string> = Record<
  Names,
  (request?: ServiceRecord) => Promise<ServiceRecord | undefined>
>;

/**
 * Defines on an invoker class a method named like a core SDK operation. It wraps the request record
 * into the operation's message class; without one, the operation takes no argument.
 */
export function build(
  invoker: { prototype: object },
  operation: string,
  Message?: NativeRecordClass,
): void {
  Object.defineProperty(invoker.prototype, operation, {
    configurable: true,
    writable: true,
    async value(this: { sdk_: SDKRequest }, request?: ServiceRecord) {
      const args = Message ? [new Message(request)] : [];
      const [answer] = (await this.sdk_.invoke(operation, ...args)) as [NativeRecord | undefined];
      return answer ? answer.toJsObject() : answer;
    },
  });
}
