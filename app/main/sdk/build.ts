import type { BuiltCalls, CommandTable } from '@protocol/builtCalls';
import { loadCoreSdk, type NativeRecord, type NativeRecordClass } from '@native/api/core';
import type { SDKRequest } from './sdkRequest';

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
    async value(this: { sdk_: SDKRequest }, request?: object) {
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

/** An invoker class to extend, with a built method for every operation and its command. */
export function withBuilt<Table extends CommandTable, Base extends Invoker>(
  Base: InvokerClass<Base>,
  operations: Table,
): InvokerClass<Base & BuiltCalls<Table>> {
  const { messages } = loadCoreSdk();
  const Extended = class extends (Base as InvokerClass<Invoker>) {};
  for (const [operation, command] of Object.entries(operations)) {
    build(Extended, operation, messages[`${command}MsgReq`]);
  }
  return Extended as unknown as InvokerClass<Base & BuiltCalls<Table>>;
}
