import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { keepFromOthers } from '@base/keepFromOthers';
import { noteAccepted } from '@base/socketOwner';
import { startResting } from '@resting/service';
import { SignIn, usualLifetimes, type TicketLifetimes } from './accounts/signIn';
import { startArchives } from './archives';
import { startPastDays } from './contents/pastDays';
import { startConversion } from './conversion';
import { startAppeals } from './appeals';
import { AccountRoad } from './http/accountRoad';
import { CommandTable, startDrive } from './commands';
import { startDeliveries } from './deliveries';
import { startDocuments } from './documents';
import { showInvitation, startGroups } from './groups';
import { admit, isSentFromElsewhere } from './http/admission';
import { HttpError } from './http/bodies';
import { CommandRoad } from './http/commandRoad';
import { keepIdleConnections } from './http/idleConnections';
import { RoadTable } from './http/roadTable';
import { takeSecondPlace } from './http/secondPlace';
import { endStillRequests } from './http/stillRequests';
import { startInboxes } from './inbox';
import { startMail } from './mail';
import { startNotePictures } from './notePictures';
import { startNotes } from './notes';
import { startOffline } from './offline';
import { takeOrders } from './orders';
import { Outbox } from './outbox';
import { Outside } from './outside';
import type { ServiceCore, ServicePart } from './part';
import { startPromotions } from './promotions';
import { Readers } from './readers';
import { MarkupFiles } from './readers/markupFiles';
import { Rights } from './rights';
import { startSafebox } from './safebox';
import { SearchAreas, startSearch } from './search';
import { startShares } from './shares';
import { startSite } from './site';
import { answerFailure } from './site/failurePage';
import { Store } from './store';
import { openDatabase } from './store/database';
import { endFormerFormAtWork, tidily } from './store/formerForm';
import { TaskRunner } from './tasks';
import { startTeams } from './teams';
import { startTransfer } from './transfer';
import { AccessKeys } from './transfer/accessKeys';
import { BlobStore } from './transfer/blobStore';
import { Intake } from './transfer/intake';
import { startUpdates } from './updates';
import { startViewer } from './viewer';

export interface ServiceOptions {
  /** Folder of the database and the file contents. */
  dataFolder: string;
  /** 0: a free one. */
  port: number;
  /** Address to listen on; other machines reach the service only when told otherwise. */
  host?: string;
  /** How clients name the service in addresses; without one, its host and port. */
  address?: string;
  /** Hosts beside the service's own to which its sign-in pages may send people on. */
  partnerSites?: string[];
  /** Where mail is sent (`smtp://…`); without one it is kept in the outbox folder. */
  mailServer?: string;
  /** To how many receivers an account may write on one day, codes and invitations included; else to all. */
  mostMailsADay?: number;
  /** Hosts, with or without a port, from which it fetches although they are not public. */
  outsideHosts?: string[];
  lifetimes?: TicketLifetimes;
  /** Milliseconds without a new file after which pictures are read in the background. */
  restBeforeReading?: number;
  now?: () => number;
  log?: (line: string) => void;
  /** Parts beside the service's own. */
  moreParts?: (core: ServiceCore) => ServicePart[];
  /** Looks at every request first and answers true when it took it over. */
  intercept?: (request: IncomingMessage, response: ServerResponse) => Promise<boolean>;
}

export interface Service {
  /** For example `http://127.0.0.1:41234`. */
  readonly address: string;
  readonly port: number;
  readonly store: Store;
  readonly signIn: SignIn;
  /** Names of all roads by which it answers, as `Roads` has them. */
  readonly roads: string[];
  /** Ends the requests that are under way and closes the database. */
  close(): Promise<void>;
}

const HOUR = 60 * 60 * 1000;
const USUAL_REST = 10_000;

/** Starts the drive service; it takes requests once the promise resolves. */
export async function startService(options: ServiceOptions): Promise<Service> {
  const { now = Date.now, log = () => {}, host = '127.0.0.1' } = options;
  const { restBeforeReading = USUAL_REST } = options;
  const store = new Store(openDatabase(join(options.dataFolder, 'drive.db')), now);
  keepFromOthers(options.dataFolder);
  store.changes.follow();
  store.libraryChanges.follow();
  const signIn = new SignIn(store, now, options.lifetimes ?? usualLifetimes);
  let address = options.address ?? '';

  const { dataFolder, partnerSites = [] } = options;
  const rights = new Rights(store);
  const blobs = new BlobStore(join(dataFolder, 'blobs'), (sha) =>
    store.uploads.isKnownContent(sha),
  );
  store.commits.beforeEach(() => blobs.flushNames());
  const readers = new Readers();
  const core: ServiceCore = {
    store,
    rights,
    keys: new AccessKeys(join(dataFolder, 'download.key'), store, rights, now),
    signIn,
    blobs,
    intake: new Intake(blobs, readers, now),
    tasks: new TaskRunner({ store, rights, dataFolder, log }),
    readers,
    markupFiles: new MarkupFiles(dataFolder),
    search: new SearchAreas(),
    outbox: new Outbox(join(dataFolder, 'outbox'), {
      mailServer: options.mailServer,
      mostADay: options.mostMailsADay ?? Infinity,
      counts: store.dayCounts,
      sender: () => `noreply@${new URL(address).hostname}`,
      now,
    }),
    outside: new Outside(options.outsideHosts),
    dataFolder,
    partnerSites,
    address: () => address,
    now,
    log,
  };
  const transfer = startTransfer(core);
  const addressParts = [transfer, startSite(core)];
  const deliveries = startDeliveries(core);
  const parts: ServicePart[] = [
    ...startDrive(core),
    ...addressParts,
    startGroups(core, addressParts),
    startTeams(core, addressParts),
    deliveries,
    startInboxes(core, deliveries),
    startSafebox(core, addressParts),
    startSearch(core, restBeforeReading),
    startShares(core, deliveries, showInvitation),
    startMail(core),
    startViewer(core),
    startDocuments(core),
    startAppeals(core),
    startPromotions(core),
    startUpdates(core),
    startNotes(core),
    startNotePictures(core),
    startArchives(core),
    startConversion(core),
    startPastDays(core, restBeforeReading),
    startOffline(core),
    ...(options.moreParts?.(core) ?? []),
  ];
  const closeParts = async () => {
    await core.tasks.close();
    await core.intake.close();
    await core.readers.close();
    for (const part of parts) await part.close?.();
    await blobs.close();
    store.close();
  };
  const giveUp = async (error: unknown): Promise<never> => {
    await closeParts();
    throw error;
  };
  const openRoads = () => {
    const commands = new CommandRoad(core, new CommandTable(parts));
    const accounts = new AccountRoad(signIn);
    parts.push(...startResting(core, commands, transfer.uploads), {
      roads: {
        '/command/*': (request, response, _url, number) =>
          commands.handle(number, request, response),
        '/account/*': (request, response, _url, action) =>
          accounts.handle(action, request, response),
      },
    });
    const forAnyPage = parts.map((part) => part.roadsForAnyPage);
    return {
      roads: new RoadTable([...parts.map((part) => part.roads), ...forAnyPage]),
      roadsForAnyPage: new RoadTable(forAnyPage),
    };
  };
  const { roads, roadsForAnyPage } = await Promise.resolve().then(openRoads).catch(giveUp);

  const route = async (request: IncomingMessage, response: ServerResponse) => {
    if (await options.intercept?.(request, response)) return;
    const url = admit(request, core);
    const isForeign = isSentFromElsewhere(request, core);
    // Whoever is signed in has not sent this.
    if (isForeign) delete request.headers.cookie;
    const found = (isForeign ? roadsForAnyPage : roads).find(request.method!, url.pathname);
    if (!found && isForeign) throw new HttpError(403, 'Pages of other sites cannot send this');
    if (!found) throw new HttpError(404, 'There is nothing here');
    await found.road(request, response, url, found.rest);
  };

  const server = createServer((request, response) => {
    const tellFailure = (error: Error) => {
      const isExpected = error instanceof HttpError;
      if (!isExpected) log(`${request.method} ${roadOf(request)} failed: ${error.stack}`);
      if (response.headersSent) return response.destroy();
      const [status, text] = isExpected ? [error.status, error.message] : [500, ''];
      answerFailure({ core, request, response }, status, text);
    };
    // The page of a failure reads the store, which may be what has failed.
    route(request, response)
      .catch(tellFailure)
      .catch(() => response.destroy());
  });

  server.on('connection', noteAccepted);
  keepIdleConnections(server);
  endStillRequests(server);

  let isClosed = false;
  const tidy = async () => {
    tidily(() => {
      store.tickets.removeEnded();
      store.answers.removeEnded();
    });
    await store.commits.inSlices(store.recycleBin.tidy()).catch((error: Error) => {
      if (!isClosed) log(`Clearing what is deleted failed: ${error.stack}`);
    });
    if (isClosed) return;
    tidily(() => parts.forEach((part) => part.tidy?.()));
    core.tasks.tidy();
    store.emptyLog();
  };
  // Nobody is let in before the changes that a crash broke off are whole again.
  store.recycleBin.clearDrafts();
  await store.commits.inSlices(store.trees.settleAll()).catch(giveUp);
  endFormerFormAtWork(store.database);

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port, host, resolve);
  }).catch(giveUp);
  const listeners =
    host === '127.0.0.1' ? [server, await takeSecondPlace(server).catch(giveUp)] : [server];
  const beginTidying = () => {
    tidy().catch((error: Error) => log(`Tidying failed: ${error.stack}`));
  };
  beginTidying();
  const tidying = setInterval(beginTidying, HOUR);
  tidying.unref();
  const { port } = server.address() as AddressInfo;
  address ||= `http://${host.includes(':') ? `[${host}]` : host}:${port}`;
  core.tasks.open();
  parts.push(await takeOrders(core));

  return {
    address,
    port,
    store,
    signIn,
    roads: roads.names,
    async close() {
      isClosed = true;
      clearInterval(tidying);
      const closed = listeners.map(
        (listener) => new Promise<unknown>((resolve) => listener.close(resolve)),
      );
      server.closeIdleConnections();
      setTimeout(() => server.closeAllConnections(), 2000).unref();
      await Promise.all(closed);
      await closeParts();
    },
  };
}

/** Which road a request took. The rest of its address may hold keys. */
function roadOf(request: IncomingMessage): string {
  return /^\/[\w.]*/.exec(request.url ?? '')?.[0] ?? '';
}
