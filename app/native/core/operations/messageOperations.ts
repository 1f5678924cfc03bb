/*
 * Builds one method for each entry of a command table, keyed by the entry's name.
 */
import type { CommandName } from '@protocol';
import type { CommandTable } from '@protocol/builtCalls';
import type { CommandCaller } from '../commandCaller';
import { messages, type NativeRecord } from '../records';
import { once, type Operations } from './operation';

/** Operations that are one command: its request message in, its answer out. */
export function messageOperations(caller: CommandCaller, commands: CommandTable): Operations {
  const operation = (command: CommandName) =>
    once(async (message: NativeRecord) => {
      const answer = await caller.call(command, message.fields);
      // The answer's class is found by the command's name plus `MsgRsp`, so a command belongs in
      // the table only if `messages` describes such a class; otherwise the operation fails after
      // the call.
      return [new messages[`${command}MsgRsp`](answer)];
    });
  return Object.fromEntries(
    Object.entries(commands).map(([name, command]) => [name, operation(command)]),
  );
}
