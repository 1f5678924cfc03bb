import { mountOf, serverOf, serversAway, ServerAwayError } from '@base/mounts';
import { WorkerLink } from '@base/worker';

export interface WalkRequest {
  id: number;
  path: string;
  /** Folders below it that nobody can look into. */
  away: string[];
}

/** A part as JSON text; without one, the walk has ended. */
export interface WalkEvent {
  id: number;
  part?: string;
  error?: { message: string };
}

interface Walk extends Omit<WalkRequest, 'id'> {
  takePart: (part: string) => void;
  end: (error?: Error) => void;
}

/** Milliseconds without a walk, after which a thread ends. */
const LONGEST_REST = 5000;
/** Milliseconds: what says nothing for so long may have met a server that is away, within a folder. */
const LONGEST_SILENCE = 5000;

/** Walks the folders of one disk, however many were dropped, in one thread. */
class DiskWalks {
  private readonly walks = new Map<number, Walk>();
  private readonly link: WorkerLink<WalkRequest, WalkEvent>;
  private count = 0;
  private heardAt = 0;
  private watch?: NodeJS.Timeout;
  private rest?: NodeJS.Timeout;

  constructor(server: string | undefined) {
    this.link = new WorkerLink(
      'folderWalk',
      (events) => events.forEach((event) => this.hear(event)),
      (reason) => this.walks.forEach((_, id) => this.hear({ id, error: reason })),
      server,
    );
  }

  get standsStill(): boolean {
    return this.walks.size > 0 && performance.now() - this.heardAt > LONGEST_SILENCE;
  }

  walk({ path, away }: Omit<WalkRequest, 'id'>, takePart: Walk['takePart']): Promise<void> {
    const id = (this.count += 1);
    clearTimeout(this.rest);
    if (this.walks.size === 0) this.heardAt = performance.now();
    this.watch ??= setInterval(() => void this.look(), LONGEST_SILENCE).unref();
    this.link.setBusy(true);
    this.link.send({ id, path, away });
    return new Promise((resolve, reject) => {
      const end = (error?: Error) => (error ? reject(error) : resolve());
      this.walks.set(id, { path, away, takePart, end });
    });
  }

  /** Gives the thread up when a server that it may be looking into has gone away since its walk began. */
  private async look(): Promise<void> {
    if (!this.standsStill) return;
    const hasLost = async ({ path, away }: Walk) =>
      (await serversAway(path)).some((server) => !away.includes(server));
    const areLost = await Promise.all([...this.walks.values()].map(hasLost));
    if (!areLost.includes(true) || !this.standsStill) return;
    void this.link.close();
    const error = new ServerAwayError();
    this.walks.forEach((_, id) => this.hear({ id, error }));
  }

  private hear({ id, part, error }: WalkEvent): void {
    this.heardAt = performance.now();
    const walk = this.walks.get(id);
    if (part !== undefined) return walk?.takePart(part);
    this.walks.delete(id);
    walk?.end(error && Object.assign(new Error(error.message), error));
    if (this.walks.size > 0) return;
    clearInterval(this.watch);
    this.watch = undefined;
    this.link.setBusy(false);
    this.rest = setTimeout(() => void this.link.close(), LONGEST_REST).unref();
  }
}

const disks = new Map<string, DiskWalks>();

/** A disk that is slow to answer keeps nobody waiting but those who want something of it. */
export async function walkInThread(path: string, takePart: (part: string) => void): Promise<void> {
  const away = await serversAway(path);
  const disk = mountOf(path);
  const server = serverOf(path);
  const known = disks.get(disk);
  const walks = known && !known.standsStill ? known : new DiskWalks(server);
  disks.set(disk, walks);
  let hasBegun = false;
  const hear = (part: string) => {
    hasBegun = true;
    takePart(part);
  };
  return walks.walk({ path, away }, hear).catch((error: { code?: unknown }) => {
    // Without the server that has gone away, the rest can be read.
    if (error.code !== ServerAwayError.code || server || hasBegun) throw error;
    return walkInThread(path, takePart);
  });
}
