import type { SignIn } from './accounts/signIn';
import type { Commands, Preparations, SlowCommands } from './commands/command';
import type { Roads } from './http/roadTable';
import type { Outbox } from './outbox';
import type { Outside } from './outside';
import type { Readers } from './readers';
import type { MarkupFiles } from './readers/markupFiles';
import type { Rights } from './rights';
import type { SearchAreas } from './search';
import type { Store } from './store';
import type { TaskRunner } from './tasks';
import type { AccessKeys } from './transfer/accessKeys';
import type { BlobStore } from './transfer/blobStore';
import type { Intake } from './transfer/intake';

/** What every part of the service stands on. */
export interface ServiceCore {
  store: Store;
  rights: Rights;
  signIn: SignIn;
  keys: AccessKeys;
  blobs: BlobStore;
  readers: Readers;
  markupFiles: MarkupFiles;
  intake: Intake;
  tasks: TaskRunner;
  search: SearchAreas;
  outbox: Outbox;
  outside: Outside;
  /** Folder of the database and the file contents. */
  dataFolder: string;
  /** Hosts beside the service's own to which its sign-in pages may send people on. */
  partnerSites: string[];
  /** Address under which clients reach the service, without a slash at the end. */
  address(): string;
  now(): number;
  log(line: string): void;
}

/** Commands and HTTP roads that belong together, with what they hold open. */
export interface ServicePart {
  commands?: Commands;
  slowCommands?: SlowCommands;
  preparations?: Preparations;
  /** Whether its commands serve a frozen account. Those that don't say it serve it in its teams alone. */
  whenFrozen?: 'open' | 'closed';
  roads?: Roads;
  /** Runs from time to time: removes what nobody needs any more. */
  tidy?(): void;
  close?(): Promise<void>;
}
