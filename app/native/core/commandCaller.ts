import {
  decodeAnswer,
  encodeRequest,
  type CommandAnswer,
  type CommandName,
  type CommandRequest,
  type RequestSpace,
} from '@protocol';
import { headOf } from '@protocol/commands';
import { CommandFailure, coreCodes } from './coreCodes';
import { withSendableDates } from './fileDates';

export type SendCommand = (command: CommandName, body: Uint8Array) => Promise<Buffer>;

const LANGUAGE = { language_type: 2052 };

/** Sends commands for one space: the user's own drive, or a team's. */
export class CommandCaller {
  constructor(
    private readonly send_: SendCommand,
    private readonly space_: RequestSpace,
  ) {}

  /** Rejects with a `CommandFailure`, or with an error that names the field of a wrong type. */
  async call<Name extends CommandName>(
    name: Name,
    request: CommandRequest<Name>,
  ): Promise<CommandAnswer<Name>> {
    return readAnswer(name, await this.callForBytes(name, request));
  }

  /** The answer unread, for lists that are too long to be read on the main thread. */
  async callForBytes<Name extends CommandName>(
    name: Name,
    request: CommandRequest<Name>,
  ): Promise<Buffer> {
    const head = { ...headOf(this.space_), language_info: LANGUAGE };
    return this.send_(name, encodeRequest(name, withSendableDates(request), head));
  }
}

export function readAnswer<Name extends CommandName>(
  name: Name,
  bytes: Uint8Array,
): CommandAnswer<Name> {
  try {
    return decodeAnswer(name, bytes);
  } catch {
    throw new CommandFailure(coreCodes.unreadableAnswer);
  }
}
