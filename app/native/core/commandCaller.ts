import {
  commandNumbers,
  decodeAnswer,
  encodeRequest,
  type CommandMessages,
  type CommandName,
  type ExtReqHead,
} from '@protocol';
import { CommandFailure, coreCodes } from './coreCodes';

export type SendCommand = (command: number, body: Uint8Array) => Promise<Buffer>;

const LANGUAGE = { language_type: 2052 };

/** Sends commands for the space that was set last: the user's own drive, or a team's. */
export class CommandCaller {
  private businessType_: number | undefined;
  private teamUin_: number | undefined;

  constructor(private readonly send_: SendCommand) {}

  setBusinessType(type: number): void {
    this.businessType_ = type;
  }

  /** 0: no team. */
  setTeamUin(uin: number): void {
    this.teamUin_ = uin || undefined;
  }

  /** Rejects with a `CommandFailure`, or with an error that names the field of a wrong type. */
  async call<Name extends CommandName>(
    name: Name,
    request: CommandMessages[Name]['request'],
  ): Promise<CommandMessages[Name]['answer']> {
    return readAnswer(name, await this.callForBytes(name, request));
  }

  /** The answer unread, for lists that are too long to be read on the main thread. */
  async callForBytes<Name extends CommandName>(
    name: Name,
    request: CommandMessages[Name]['request'],
  ): Promise<Buffer> {
    const head: ExtReqHead = {
      buss_type: this.businessType_,
      zyvo_team_info: { team_uin: this.teamUin_ },
      language_info: LANGUAGE,
    };
    return this.send_(commandNumbers[name], encodeRequest(name, request, head));
  }
}

export function readAnswer<Name extends CommandName>(
  name: Name,
  bytes: Uint8Array,
): CommandMessages[Name]['answer'] {
  try {
    return decodeAnswer(name, bytes);
  } catch {
    throw new CommandFailure(coreCodes.unreadableAnswer);
  }
}
