import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:net';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Database } from 'better-sqlite3';
import {
  answersToStart,
  instanceSocket,
  tellRunningInstance,
  type OtherStart,
} from '@base/client/runningInstance';
import { closeToOthers, preparePrivateFolder } from '@base/socketFile';

const ANSWER_TAKES_AT_MOST = 3000;
const LONGEST_TURN = 10_000;
const LONGEST_MESSAGE = 1_000_000;

/**
 * Held by one process at a time, which `instance.pid` names; a later start hands over its arguments
 * and folder.
 */
export class InstanceLock {
  private server?: Server;
  private taken?: Promise<boolean>;
  private readonly path: string;
  private readonly holder: string;

  constructor(
    private readonly folder: string,
    /** `take` tells the other one that it can end. Until then it waits for this one's end. */
    private readonly onOtherStart: (start: OtherStart, take: () => void) => void,
  ) {
    this.path = instanceSocket(folder);
    this.holder = join(folder, 'instance.pid');
  }

  /** Answers false when another process holds the lock; it has then been told of this start. */
  take(start: OtherStart): Promise<boolean> {
    this.taken ??= this.tryToTake(start);
    return this.taken;
  }

  release(): void {
    this.server?.close();
    this.server = undefined;
    this.taken = undefined;
  }

  /**
   * Names the process that will take the lock next, so that nobody takes this one's end for the last.
   * Another start may have taken it first.
   */
  passOn(pid: number): void {
    if (readFileSync(this.holder, 'utf8') === String(process.pid)) {
      writeFileSync(this.holder, String(pid));
    }
  }

  private async tryToTake(start: OtherStart): Promise<boolean> {
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    if (dirname(this.path) !== this.folder) preparePrivateFolder(this.path);
    if (await this.listen()) return true;
    if ((await tellRunningInstance(this.path, start)) !== 'nobody') return false;
    return this.replaceDead(start);
  }

  /**
   * The one before has crashed. Starts at the same time do this in turn: what looked dead to one of
   * them would else be another's new socket by the time it is removed.
   */
  private async replaceDead(start: OtherStart): Promise<boolean> {
    const turn = await takeTurn(join(this.folder, 'instance.db'));
    try {
      for (let attempt = 0; attempt < 3; attempt++) {
        if ((await tellRunningInstance(this.path, start)) !== 'nobody') return false;
        rmSync(this.path, { force: true });
        if (await this.listen()) return true;
      }
      return false;
    } finally {
      turn?.close();
    }
  }

  private listen(): Promise<boolean> {
    const server = createServer((socket) => {
      let text = '';
      socket.setEncoding('utf8').setTimeout(ANSWER_TAKES_AT_MOST, () => socket.destroy());
      socket.on('error', () => {});
      socket.on('data', (chunk: string) => {
        text += chunk;
        if (text.length > LONGEST_MESSAGE) return socket.destroy();
        if (!text.endsWith('\n')) return;
        const start = readStart(text);
        let isTaken = false;
        const take = () => {
          isTaken = true;
          socket.end(answersToStart.taken);
        };
        if (!start) return take();
        this.onOtherStart(start, take);
        if (!isTaken) socket.setTimeout(0).write(answersToStart.asking);
      });
    });
    return new Promise((resolve) => {
      server.once('error', () => resolve(false));
      server.listen(this.path, () => resolve(this.hold(server)));
    });
  }

  /** Fails on a full disk, of which the user is told. */
  private async hold(server: Server): Promise<boolean> {
    closeToOthers(this.path);
    writeFileSync(this.holder, String(process.pid));
    server.unref();
    this.server = server;
    return true;
  }
}

/** Ends with the process at the latest. A start doesn't fail where no turn can be had. */
async function takeTurn(file: string): Promise<Database | undefined> {
  const end = performance.now() + LONGEST_TURN;
  try {
    const { default: Sqlite } = await import('better-sqlite3');
    for (;;) {
      const turn = new Sqlite(file, { timeout: 0 });
      try {
        return turn.exec('BEGIN EXCLUSIVE');
      } catch (error) {
        turn.close();
        if (performance.now() > end) throw error;
        await delay(20);
      }
    }
  } catch (error) {
    console.error('Another start at the same time might go unnoticed:', error);
    return undefined;
  }
}

function readStart(text: string): OtherStart | undefined {
  try {
    const { argv, workingFolder, service } = JSON.parse(text) as OtherStart;
    const isText = (value: unknown): boolean => typeof value === 'string';
    if (!Array.isArray(argv) || ![...argv, workingFolder, service ?? ''].every(isText))
      return undefined;
    return { argv, workingFolder, service };
  } catch {
    return undefined;
  }
}
