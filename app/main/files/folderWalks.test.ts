/*
 * Drives `walkInThread` with a fake thread, a settable list of servers that are away, and fake
 * time. Three walks begin while no server is listed, and the thread falls silent. Once `/tree/nas`
 * is listed, a later check ends them: two begin anew and finish, while the one that had already
 * handed on a part fails.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { walkInThread, type WalkEvent, type WalkRequest } from './folderWalks';

const system = vi.hoisted(() => ({ away: [] as string[] }));

vi.mock(import('@base/mounts'), async (original) => ({
  ...(await original()),
  serversAway: async (folder) => system.away.filter((server) => server.startsWith(folder)),
}));

/** A thread that stands still as soon as it looks into "/tree/nas". */
vi.mock(import('@base/worker'), async (original) => {
  class Thread {
    private standsStill = false;
    constructor(
      _name: string,
      private readonly receive: (events: WalkEvent[]) => void,
    ) {}
    setBusy() {}
    close() {
      this.standsStill = false;
    }
    send({ id, path, away }: WalkRequest) {
      if (path === '/tree/large') queueMicrotask(() => this.receive([{ id, part: 'first' }]));
      // Stays true once set, so on the same thread `/other` gets no answer either until `close`.
      this.standsStill ||= path.startsWith('/tree') && away.length === 0;
      const events = [{ id, part: path }, { id }];
      if (!this.standsStill) queueMicrotask(() => this.receive(events));
    }
  }
  return { ...(await original()), WorkerLink: Thread as never };
});

it('reads the rest when a server goes away that is mounted in a folder', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const parts: string[] = [];
  const walks = ['/tree', '/tree/large', '/other'].map((path) =>
    walkInThread(path, (part) => parts.push(part)),
  );
  // Taken up at once: `/tree/large` rejects while the clock is still being advanced, when nobody
  // else would handle it.
  const ends = Promise.allSettled(walks);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(parts).toEqual(['first']);
  system.away = ['/tree/nas'];
  await vi.advanceTimersByTimeAsync(10_000);
  expect(parts.sort()).toEqual(['/other', '/tree', 'first']);
  // A part of it is in use already.
  const [, large] = await ends;
  expect(large).toMatchObject({ reason: { message: '文件夹所在的服务器没有应答' } });
});
