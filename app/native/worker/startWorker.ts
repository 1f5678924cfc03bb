import { Worker } from 'node:worker_threads';

/** The engines' worker programs: their sources, seen from here. Built, they lie in `out/workers`. */
const sources = {
  digest: '../digest/digestWorker.ts',
  upload: '../upload/uploadWorker.ts',
  download: '../download/downloadWorker.ts',
  driveCache: '../core/database/driveCacheWorker.ts',
} as const;

export type WorkerName = keyof typeof sources;

/** Starts a worker program, from the built files or, where the sources run themselves, from source. */
export function startWorker(name: WorkerName): Worker {
  const here = import.meta.url;
  const built = `../workers/${name}.js`;
  if (!here.endsWith('.ts')) return new Worker(new URL(built, here));
  const loader = './runSource.mjs';
  return new Worker(new URL(loader, here), { argv: [new URL(sources[name], here).href] });
}
