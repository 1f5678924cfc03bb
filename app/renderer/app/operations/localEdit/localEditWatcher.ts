import { namespace } from '@shared/base/console';
import { bridge } from '@shared/bridge';
import { isSameState, stateOf, UNKNOWN_STATE, type FileState } from './fileState';

/** Gets the state that a save has left. It is called again, after a while, when it rejects. */
export type Saved = (state: FileState) => Promise<void>;

interface Watch {
  callback: Saved;
  /** The state that needs no call: the first one, and then each that was taken. */
  known: FileState;
  /** Another one, and since when the file has it. */
  fresh?: { state: FileState; since: number };
  isCalling: boolean;
  failures: number;
  waitsUntil: number;
}

const INTERVAL = 3000;
/** An editor may write for a while. */
const QUIET_TIME = 2000;
const LONGEST_PAUSE = 60_000;

const logger = namespace('operator');

/**
 * Looks at the edited copies themselves, so it is the same whether an editor writes into the copy or puts a
 * new file in its place. It ends with the page.
 */
export class LocalEditWatcher {
  /** Hears of a document that has turned up beside a watched one, until it is watched itself. */
  onOther: ((path: string, watched: string) => Promise<void>) | undefined;
  private readonly watchCallback = new Map<string, Watch>();
  private timer: ReturnType<typeof setInterval> | undefined;
  private isLookingBeside = false;

  /** False, and nothing changes, when the file is watched already. */
  addWatch(filePath: string, known: FileState, callback: Saved): boolean {
    if (this.watchCallback.has(filePath)) return false;
    const watch = { callback, known, isCalling: false, failures: 0, waitsUntil: 0 };
    this.watchCallback.set(filePath, watch);
    this.timer ??= setInterval(() => {
      for (const path of this.watchCallback.keys()) void this.look(path);
      void this.lookBeside();
    }, INTERVAL);
    return true;
  }

  /** Takes what the file holds now for a new save, unless it is still in this state. */
  lookAgain(filePath: string, known: FileState): void {
    const watch = this.watchCallback.get(filePath);
    if (watch) watch.known = known;
  }

  cancelWatch(filePath: string): void {
    this.watchCallback.delete(filePath);
    if (this.watchCallback.size > 0) return;
    clearInterval(this.timer);
    this.timer = undefined;
  }

  /** Resolves when every save until now was taken or refused. */
  async finish(): Promise<void> {
    await Promise.all([...this.watchCallback.keys()].map((path) => this.look(path, true)));
  }

  private async lookBeside(): Promise<void> {
    if (!this.onOther || this.isLookingBeside) return;
    this.isLookingBeside = true;
    try {
      for (const [path, watched] of await documentsBeside([...this.watchCallback.keys()])) {
        if (!this.watchCallback.has(path)) await this.onOther(path, watched);
      }
    } catch (error) {
      logger.error('nobody knows what lies beside the edited copies', error);
    } finally {
      this.isLookingBeside = false;
    }
  }

  private async look(path: string, isLast = false): Promise<void> {
    const state = await stateOf(path);
    const watch = this.watchCallback.get(path);
    if (!state || !watch || watch.isCalling) return;
    if (isSameState(state, watch.known)) {
      watch.fresh = undefined;
      return;
    }
    const now = performance.now();
    if (!watch.fresh || !isSameState(state, watch.fresh.state)) {
      watch.fresh = { state, since: now };
      watch.failures = watch.waitsUntil = 0;
      setTimeout(() => void this.look(path), QUIET_TIME);
    }
    const isQuiet = now - watch.fresh.since >= QUIET_TIME - 1 && now >= watch.waitsUntil;
    // What has just turned up may be half written, and waits for the next start.
    const isTaken = isLast && !isSameState(watch.known, UNKNOWN_STATE);
    if (isQuiet || isTaken) await this.call(watch, state);
  }

  private async call(watch: Watch, state: FileState): Promise<void> {
    watch.isCalling = true;
    try {
      await watch.callback(state);
      watch.known = state;
      watch.fresh = undefined;
    } catch {
      const pause = Math.min(INTERVAL * 2 ** watch.failures++, LONGEST_PAUSE);
      watch.waitsUntil = performance.now() + pause;
    } finally {
      watch.isCalling = false;
    }
  }
}

/** Every document in the folders of these, with the one of them whose folder it is. */
export async function documentsBeside(paths: string[]): Promise<[path: string, beside: string][]> {
  const folders = new Map(paths.map((path) => [path.slice(0, path.lastIndexOf('/') + 1), path]));
  const found = await bridge().fs.documentsIn([...folders.keys()]);
  return found.map((path) => {
    const folder = [...folders.keys()].find((each) => path.startsWith(each));
    return [path, folders.get(folder!)!];
  });
}

export const localEditWatcher = new LocalEditWatcher();
