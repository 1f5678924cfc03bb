/*
 * Carries out administrative orders on a data folder, whether or not a service is running there.
 * `giveOrder` first tries the service's socket, then tries to claim the folder and do the work
 * itself, and repeats both while someone else holds the folder. On the service's side `takeOrders`
 * listens on that socket and `answer` runs the order with the open store. Each connection carries
 * one order as JSON, ended by closing the sending half, and one result or failure back.
 */
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as delay } from 'node:timers/promises';
import { closeToOthers, connectToFile, preparePrivateFolder, socketPath } from '@base/socketFile';
import { claimFolder, FolderInUse } from '@base/claimFolder';
import { manage } from '../manage';
import type { ServiceCore, ServicePart } from '../part';
import { fillDrive } from '../seed/fillDrive';
import { Store } from '../store';
import { openDatabase, type Database } from '../store/database';
import { endFormerFormAtWork } from '../store/formerForm';
import { BlobStore } from '../transfer/blobStore';

const LONGEST_START = 60_000;
const LOOK = 100;

export type OrderPlace = Pick<ServiceCore, 'store' | 'blobs' | 'dataFolder'>;

/** What whoever runs the service may ask of it. Wishes and results travel as JSON. */
const orders = {
  manage: ({ store }: OrderPlace, { words, folder }: { words: string[]; folder: string }) =>
    manage(store, words, folder),
  seed: fillDrive,
};

type Orders = typeof orders;
/**
 * The second parameter of an order is what travels to the service; the first, the place, is
 * supplied where the order is carried out.
 */
type Wish<Name extends keyof Orders> = Parameters<Orders[Name]>[1];
type Result<Name extends keyof Orders> = Awaited<ReturnType<Orders[Name]>>;

/**
 * Has an order carried out by the service that runs with the data folder, as nobody writes to its
 * database beside it; without one it is carried out here, and a service that starts waits for it.
 */
export async function giveOrder<Name extends keyof Orders>(
  dataFolder: string,
  name: Name,
  wish: Wish<Name>,
): Promise<Result<Name>> {
  // The socket is tried anew in each round, since a service that was starting may take orders by
  // now. `performance.now()` is not moved by changes to the clock.
  for (const end = performance.now() + LONGEST_START; ; await delay(LOOK)) {
    const socket = await reach(socketIn(dataFolder));
    // Once a service is reached there is no further round, so an order that fails halfway is not
    // given twice.
    if (socket) return askThrough(socket, name, wish);
    const claim = claimUnlessTaken(dataFolder, performance.now() > end);
    // The claim is held until the work has ended, and is let go when it fails too.
    if (claim) return carryOutAlone(dataFolder, name, wish).finally(() => claim.close());
  }
}

/** Lets this user's programs give orders; nobody else can enter the socket's folder. */
export async function takeOrders(
  place: OrderPlace & Pick<ServiceCore, 'log'>,
): Promise<ServicePart> {
  const path = socketIn(place.dataFolder);
  // The client closes its half to mark the end of the order. Without `allowHalfOpen` this side
  // would then be closed as well, before the result is written.
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    // A client that leaves early causes an error event, which would end the service if nobody
    // listened.
    socket.on('error', () => {});
    void answer(place, socket);
  });
  try {
    preparePrivateFolder(path);
    // A socket file left by an earlier run would make `listen` fail.
    rmSync(path, { force: true });
    // `unref` keeps this server from holding the process open by itself.
    await once(server.listen(path).unref(), 'listening');
    closeToOthers(path);
  } catch (error) {
    // The service goes on without orders rather than failing to start.
    place.log(`No orders can be taken: ${(error as Error).message}`);
  }
  return {
    async close() {
      // Stops new connections only; an order at work can still send its result.
      server.close();
    },
  };
}

async function answer(place: OrderPlace, socket: Socket): Promise<void> {
  try {
    // The way back stays open.
    const order = await text(socket.iterator({ destroyOnReturn: false }));
    // The type names one order merely to satisfy the compiler; any key of `orders` may arrive. An
    // unknown one throws at the call and goes back as a failure.
    const { name, wish } = JSON.parse(order) as { name: 'seed'; wish: Wish<'seed'> };
    socket.end(JSON.stringify({ result: await orders[name](place, wish) }));
  } catch (error) {
    socket.end(JSON.stringify({ failure: (error as Error).message }));
  }
}

async function askThrough<Name extends keyof Orders>(
  socket: Socket,
  name: Name,
  wish: Wish<Name>,
): Promise<Result<Name>> {
  // `end` rather than `write`, because `answer` reads until this half is closed.
  socket.end(JSON.stringify({ name, wish }));
  const answer = await text(socket);
  if (!answer) throw new Error('The service ended before it had answered');
  const { result, failure } = JSON.parse(answer) as { result: Result<Name>; failure?: string };
  // Only the message crosses the socket, so the caller gets a plain `Error` whatever class was
  // thrown.
  if (failure !== undefined) throw new Error(failure);
  return result;
}

async function carryOutAlone<Name extends keyof Orders>(
  dataFolder: string,
  name: Name,
  wish: Wish<Name>,
): Promise<Result<Name>> {
  const store = new Store(openDatabase(join(dataFolder, 'drive.db')));
  const blobs = new BlobStore(join(dataFolder, 'blobs'));
  try {
    endFormerFormAtWork(store.database);
    // The compiler cannot tie a generic `name` to the matching `wish`, so the link is asserted
    // here.
    const carryOut = orders[name] as (place: OrderPlace, wish: Wish<Name>) => Promise<Result<Name>>;
    return await carryOut({ store, blobs, dataFolder }, wish);
  } finally {
    await blobs.close();
    store.close();
  }
}

/** Somebody who has the folder and takes no orders yet is just starting, or ending. */
function claimUnlessTaken(dataFolder: string, isOver: boolean): Database | undefined {
  try {
    return claimFolder(dataFolder, 0);
  } catch (error) {
    // A taken folder means another round until the time is over; any other error is thrown at
    // once.
    if (isOver || !(error instanceof FolderInUse)) throw error;
    return undefined;
  }
}

/**
 * No socket file, or one where nobody listens, gives undefined instead of a rejection.
 */
function reach(path: string): Promise<Socket | undefined> {
  return new Promise((resolve) => {
    const socket = connectToFile(path);
    socket.once('connect', () => resolve(socket)).once('error', () => resolve(undefined));
  });
}

function socketIn(dataFolder: string): string {
  return socketPath(dataFolder, 'orders.sock');
}
