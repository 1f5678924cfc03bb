/**
 * The way into the service. An area of it is a folder with a `ServicePart`, which stands in the list of
 * `service.ts`.
 *
 * - A command is a function under its name in the part's `commands`, or in `slowCommands` if it has to wait
 *   (`commands/index.ts`).
 * - An address is a function in its `roads` under its method and path, as "GET /disk"; `pageRoads` makes
 *   those of pages (`site/index.ts`). `browserCaller` says who asks. A browser that lacks the independent
 *   password may only add.
 * - Each has a line in `rights/testing/lines.ts`, by which everybody who may not know of an item tries it.
 *
 * What comes from outside has passed `http/admission.ts` (host and origin, before a body is read) by then,
 * and commands the session's ticket and `commands/readRequest.ts` (the range of every field). The rest is
 * the part's:
 *
 * - Only `core.readers` makes sense of a file's bytes, and only `core.outside` fetches what a user names.
 * - Whatever is costly and can be asked for at will takes `FairTurns` by its `Asker`: an account, or a
 *   stranger's network. What gathers a body adds to `http/heldMemory.ts`; long markup comes from
 *   `core.markupFiles` and is sent part by part. `npm run bench siege` attacks all that.
 * - Whatever writes contents asks `transfer/diskRoom.ts` first, so that a full disk ends uploads before
 *   notes.
 * - Whatever is deleted for good because its time is over goes by `believedTime`, which doubts a leap of the
 *   clock.
 *
 * What lies where:
 *
 *     accounts/      signing in, passwords, wrong tries
 *     appeals/       objections to blocked files
 *     archives/      looking into archives and unpacking them
 *     commands/      the account, the drive and its libraries; how any command is read and answered
 *     contents/      what readers make of a file: texts, small pictures, the time taken
 *     conversion/    office documents from PDFs
 *     deliveries/    files that anybody hands in on a page
 *     documents/     new documents, made online
 *     faults/        a slow or failing service, for trials
 *     groups/        shared folders and their members
 *     http/          from a connection to its road: admission, bodies, cookies
 *     inbox/         folders that collect deliveries
 *     mail/          letters that users write
 *     manage/        the command line of whoever runs the service; orders/ takes it to a running one
 *     notes/         notes and their groups; notePictures/ for the pictures in them
 *     offline/       links and torrents that the service fetches
 *     outbox/        what the service sends to people
 *     outside/       requests to addresses that users name
 *     promotions/    what the client advertises
 *     readers/       processes that read files for all others
 *     rights/        who may do what
 *     safebox/       the space behind a password of its own
 *     search/        finding items and notes
 *     seed/          samples for a new drive
 *     shares/        links and their pages
 *     site/          pages for browsers, and what all pages are made of
 *     store/         the database: all that is kept, except contents
 *     tasks/         work that outlasts its command
 *     teams/         spaces of teams, their people and levels
 *     transfer/      contents on their way in and out, and where they are kept
 *     updates/       new versions of the client
 *     viewer/        documents and pictures as pages
 */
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
  /** Those by which pages of any origin may send something, too. They get no cookies of such a request. */
  roadsForAnyPage?: Roads;
  /** Runs from time to time: removes what nobody needs any more. */
  tidy?(): void;
  close?(): Promise<void>;
}
