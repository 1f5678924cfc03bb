import { mountOf, serverOf, serversAway } from '@base/mounts';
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

interface Walk {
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
    return this.walks.size > 0 && Date.now() - this.heardAt > LONGEST_SILENCE;
  }

  walk({ path, away }: Omit<WalkRequest, 'id'>, takePart: Walk['takePart']): Promise<void> {
    const id = (this.count += 1);
    clearTimeout(this.rest);
    if (this.walks.size === 0) this.heardAt = Date.now();
    this.link.setBusy(true);
    this.link.send({ id, path, away });
    return new Promise((resolve, reject) => {
      this.walks.set(id, { takePart, end: (error) => (error ? reject(error) : resolve()) });
    });
  }

  private hear({ id, part, error }: WalkEvent): void {
    this.heardAt = Date.now();
    const walk = this.walks.get(id);
    if (part !== undefined) return walk?.takePart(part);
    this.walks.delete(id);
    walk?.end(error && Object.assign(new Error(error.message), error));
    if (this.walks.size > 0) return;
    this.link.setBusy(false);
    this.rest = setTimeout(() => void this.link.close(), LONGEST_REST).unref();
  }
}

const disks = new Map<string, DiskWalks>();

/** A disk that is slow to answer keeps nobody waiting but those who want something of it. */
export async function walkInThread(path: string, takePart: (part: string) => void): Promise<void> {
  const away = await serversAway(path);
  const disk = mountOf(path);
  const known = disks.get(disk);
  const walks = known && !known.standsStill ? known : new DiskWalks(serverOf(path));
  disks.set(disk, walks);
  return walks.walk({ path, away }, takePart);
}
