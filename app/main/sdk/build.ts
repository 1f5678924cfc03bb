import type { ServiceRecord } from '@bridge/records';
import { loadCoreSdk, type NativeRecord, type NativeRecordClass } from '@native/sdk/core';
import type { SDKRequest } from './sdkRequest';

/** The methods that `build` makes: a request record in, the answer's record out. */
export type BuiltMethods<Names extends string> = Record<
  Names,
  (request?: ServiceRecord) => Promise<ServiceRecord | undefined>
>;

type InvokerClass<Invoker extends object> = new (sdk: SDKRequest) => Invoker;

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

/** What every invoker stands on. */
export class Invoker {
  constructor(readonly sdk_: SDKRequest) {}
}

/** An invoker class to extend, with a built method for every operation and its message class. */
export function withBuilt<Names extends string, Base extends Invoker>(
  Base: InvokerClass<Base>,
  operations: Record<Names, string>,
): InvokerClass<Base & BuiltMethods<Names>> {
  const { messages } = loadCoreSdk();
  const Extended = class extends (Base as InvokerClass<Invoker>) {};
  for (const [operation, message] of Object.entries<string>(operations)) {
    build(Extended, operation, messages[message]);
  }
  return Extended as unknown as InvokerClass<Base & BuiltMethods<Names>>;
}
