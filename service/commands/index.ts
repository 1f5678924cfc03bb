/**
 * The table of all commands, and those over the account and the drive.
 *
 * - A command gets items by `requireFolder(context, need, key)` and its like (`access.ts`), and asks `may`
 *   of what it finds otherwise.
 * - One that may take long is a generator: at each `yield` others have their turn and the process may die,
 *   so it looks its items up again. `copyItems`, `moveItems` and `store.recycleBin` do so for whole trees. A
 *   list of a request goes through `mapInSteps`, a long reading through `readInTurns`.
 * - What reads a file long after its command asks `mayStillRead`. What clears a list is told up to which
 *   moment the user has seen it.
 * - One that changes something acts once (`repetitions.ts`); a slow one calls `context.keepAnswer` in its
 *   last commit.
 */
import {
  commandNumbers,
  encodeAnswer,
  natures,
  type CommandName,
  type ExtReqHead,
} from '@protocol';
import type { ServiceCore, ServicePart } from '../part';
import { driveRule } from '../rights/driveRule';
import { teamOfHead, toldOutsider } from './access';
import { accountCommands } from './account';
import { activityCommands, activityListingCommands } from './activity';
import {
  EncodedAnswer,
  joinCommands,
  stepsOf,
  type CommandContext,
  type Commands,
} from './command';
import { fileCommands } from './files';
import { folderCommands } from './folders';
import { refuseFrozenAccount } from './frozenAccount';
import { independentPasswordCommands } from './independentPassword';
import { libraryCommands } from './libraries';
import { libraryListingCommands } from './libraryListing';
import { listingCommands } from './listing';
import { encodedSteps, encodeInTurns } from './longAnswer';
import { readRequest } from './readRequest';
import { recycleBinCommands } from './recycleBin';
import { recycleBinListingCommands } from './recycleBinListing';
import { AnswerMemory, Repetitions } from './repetitions';

/** The commands over the account and the drive's metadata. */
export function startDrive(core: ServiceCore): ServicePart[] {
  core.rights.define('drive', driveRule(core.store));
  return [
    {
      whenFrozen: 'open',
      commands: accountCommands,
      slowCommands: independentPasswordCommands,
    },
    {
      whenFrozen: 'closed',
      commands: activityCommands,
      slowCommands: joinCommands([activityListingCommands, libraryListingCommands]),
    },
    {
      commands: joinCommands<Commands>([
        fileCommands,
        folderCommands,
        libraryCommands,
        recycleBinCommands,
      ]),
      slowCommands: joinCommands([listingCommands, recycleBinListingCommands]),
    },
  ];
}

type Sender = Omit<CommandContext, 'head' | 'afterCommit' | 'keepAnswer' | 'spareAnswer'>;
type Run = (context: CommandContext, request: object) => object;
type Prepare = (request: object, uin: number) => Promise<(() => void) | undefined>;
type RunSlowly = (context: CommandContext, request: object) => Promise<object>;

/** All commands that the service carries out. */
export class CommandTable {
  private readonly commands: Partial<Record<CommandName, Run>>;
  private readonly slowCommands: Partial<Record<CommandName, RunSlowly>>;
  private readonly preparations: Partial<Record<CommandName, Prepare>>;
  private readonly whenFrozen = new Map<string, ServicePart['whenFrozen']>();
  private readonly repetitions = new Repetitions();

  constructor(parts: ServicePart[]) {
    for (const { commands, slowCommands, whenFrozen } of parts) {
      const names = Object.keys({ ...commands, ...slowCommands });
      for (const name of names) this.whenFrozen.set(name, whenFrozen);
    }
    this.commands = joinCommands(parts.map((part) => part.commands)) as typeof this.commands;
    this.slowCommands = joinCommands(
      parts.map((part) => part.slowCommands),
    ) as typeof this.slowCommands;
    this.preparations = joinCommands(
      parts.map((part) => part.preparations),
    ) as typeof this.preparations;
    const answered = joinCommands<object>([this.commands, this.slowCommands]);
    const known = {
      ...answered,
      RelqLogin: 'answered by the command road, before there is a ticket',
    };
    const forgotten = Object.keys(commandNumbers).filter((name) => !(name in known));
    if (forgotten.length > 0) throw new Error(`Nobody answers ${forgotten.join(', ')}`);
  }

  /**
   * Runs a command and answers the parts of its answer's bytes; throws a `Refusal` when it is refused.
   * With an id, one that changes something acts once.
   */
  run(name: CommandName, body: Uint8Array, caller: Sender, id?: string): Promise<Uint8Array[]> {
    if (!id || natures[name].does === 'reads') return this.carryOut(name, body, caller);
    const memory = new AnswerMemory(caller.store, caller.account.uin, `${name} ${id}`);
    return this.repetitions.run(memory, () => this.carryOut(name, body, caller, memory));
  }

  private async carryOut(
    name: CommandName,
    body: Uint8Array,
    caller: Sender,
    memory?: AnswerMemory,
  ): Promise<Uint8Array[]> {
    const { head, request } = readRequest(name, body);
    refuseFrozenAccount(caller, this.whenFrozen.get(name), head);
    const finish = await this.preparations[name]?.(request, caller.account.uin);
    try {
      return await this.carryOutPrepared(name, { head, request }, caller, memory);
    } catch (error) {
      throw toldOutsider(caller.store, caller.account.uin, teamOfHead(head), error);
    } finally {
      finish?.();
    }
  }

  private async carryOutPrepared(
    name: CommandName,
    { head, request }: { head: ExtReqHead; request: object },
    caller: Sender,
    memory?: AnswerMemory,
  ): Promise<Uint8Array[]> {
    const afterwards: (() => void)[] = [];
    const context: CommandContext = {
      ...caller,
      head,
      results: memory?.results,
      afterCommit: (work) => afterwards.push(work),
      keepAnswer: (answer) => memory?.keep([encodeAnswer(name, answer as never)]),
      spareAnswer: () => memory?.spare(),
    };
    const run = this.commands[name];
    const steps = run && stepsOf(() => run(context, request));
    const answer = !steps
      ? await this.slowCommands[name]!(context, request)
      : memory
        ? new EncodedAnswer(await memory.keepWith(encodedSteps(name, steps)))
        : await context.store.commits.inSlices(steps);
    for (const work of afterwards) work();
    return answer instanceof EncodedAnswer ? answer.parts : encodeInTurns(name, answer);
  }
}
