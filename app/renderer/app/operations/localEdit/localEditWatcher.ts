import { isSameState, stateOf, type FileState } from './fileState';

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

/**
 * Looks at the edited copies themselves, so no file beside one counts, and it is the same whether an
 * editor writes into the copy or puts a new file in its place. It ends with the page.
 */
export class LocalEditWatcher {
  private readonly watchCallback = new Map<string, Watch>();
  private timer: ReturnType<typeof setInterval> | undefined;

  /** False, and nothing changes, when the file is watched already. */
  addWatch(filePath: string, known: FileState, callback: Saved): boolean {
    if (this.watchCallback.has(filePath)) return false;
    const watch = { callback, known, isCalling: false, failures: 0, waitsUntil: 0 };
    this.watchCallback.set(filePath, watch);
    this.timer ??= setInterval(() => {
      for (const path of this.watchCallback.keys()) void this.look(path);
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
    if (isQuiet || isLast) await this.call(watch, state);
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

export const localEditWatcher = new LocalEditWatcher();
