import { isGeneratorObject } from 'node:util/types';
import type { CommandMessages, CommandName, ExtReqHead } from '@protocol';
import type { WrongTries } from '../accounts/wrongTries';
import type { Caller, Rights } from '../rights';
import type { Store } from '../store';
import type { Account } from '../store/accounts';
import type { Steps } from '../store/commits';
import type { AccessKeys } from '../transfer/accessKeys';
import type { Results } from './changes';

/** Somebody at work in the store: by a command, a data road or a long task. */
export interface Actor {
  store: Store;
  rights: Rights;
  caller: Caller;
  /** Of the items of a command that acts once. */
  results?: Results;
}

/** Who asks, and what a command works with. */
export interface CommandContext extends Actor {
  keys: AccessKeys;
  account: Account;
  /** Id of the space that is the account's own drive. */
  drive: number;
  /** Session of the ticket with which the command came. */
  session: string;
  /** From where the command came, as `networkOf` tells it. */
  network: string;
  /** As the function of that name makes it of a secret. */
  ownProof(secret: string): string;
  head: ExtReqHead;
  /** Address under which clients reach this service, without a slash at the end. */
  address: string;
  now: () => number;
  wrongTries: WrongTries;
  /** Runs once the command's changes are on the disk, and never when it was refused. */
  afterCommit(work: () => void): void;
  /**
   * Keeps the answer for a repetition. Slow commands call it within the commit of their last change,
   * so that no crash comes between the two; for all others it is done.
   */
  keepAnswer(answer: object): void;
  /** For what knows its own repetition, and answers that alike: its answer need not be kept. */
  spareAnswer(): void;
}

type Handler<Name extends CommandName> = (
  context: CommandContext,
  request: CommandMessages[Name]['request'],
) => CommandMessages[Name]['answer'] | Steps<CommandMessages[Name]['answer']>;

type SlowHandler<Name extends CommandName> = (
  context: CommandContext,
  request: CommandMessages[Name]['request'],
) => Promise<CommandMessages[Name]['answer'] | EncodedAnswer>;

/** An answer that was encoded piece by piece, because it is very long. */
export class EncodedAnswer {
  constructor(readonly parts: Uint8Array[]) {}
}

/**
 * Commands by name. A `Refusal` (or any other error) takes back all that one changed. One that may
 * take long answers `Steps`; it refuses as a whole only before its first change, or once somebody has
 * undone its changes.
 */
export type Commands = { [Name in CommandName]?: Handler<Name> };

/** Commands that have to wait for something; they change the store by `store.commits`. */
export type SlowCommands = { [Name in CommandName]?: SlowHandler<Name> };

/**
 * What a command needs from the disk before its commit, in which everybody else would wait for that,
 * too. It may do nothing, and never refuses. What it answers runs when the command has ended.
 */
export type Preparations = {
  [Name in CommandName]?: (
    request: CommandMessages[Name]['request'],
    uin: number,
  ) => Promise<(() => void) | undefined>;
};

/** Puts groups of commands, or of roads, together; throws where two of them have the same one. */
export function joinCommands<Group extends object>(groups: (Group | undefined)[]): Group {
  const entries = groups.flatMap((group) => Object.entries(group ?? {}));
  const names = entries.map(([name]) => name);
  const twice = names.find((name, index) => names.indexOf(name) !== index);
  if (twice) throw new Error(`${twice} is registered twice`);
  return Object.fromEntries(entries) as Group;
}

/** A command's work as steps, whether it takes any or not. */
export function* stepsOf<Answer>(run: () => Answer | Steps<Answer>): Steps<Answer> {
  const answer = run();
  return isGeneratorObject(answer) ? yield* answer as Steps<Answer> : (answer as Answer);
}
