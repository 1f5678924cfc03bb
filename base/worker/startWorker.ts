import { Worker } from 'node:worker_threads';
import { workerPrograms, type WorkerName } from './workerPrograms';

/** Starts a worker program, from the built files or, where the sources run themselves, from source. */
export function startWorker(name: WorkerName): Worker {
  const here = import.meta.url;
  const built = `../workers/${name}.js`;
  if (!here.endsWith('.ts')) return new Worker(new URL(built, here));
  const loader = './runSource.mjs';
  const source = new URL(`../../${workerPrograms[name]}`, here);
  return new Worker(new URL(loader, here), { argv: [source.href] });
}
