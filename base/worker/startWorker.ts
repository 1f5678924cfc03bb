import { Worker } from 'node:worker_threads';
import { workerPrograms, type WorkerName } from './workerPrograms';

/** Starts a worker program as a thread. */
export function startWorker(name: WorkerName): Worker {
  const { script, argv } = workerScript(name);
  return new Worker(script, { argv });
}

/** What runs a worker program: its built file or, where the sources run themselves, their loader. */
export function workerScript(name: WorkerName): { script: URL; argv: string[] } {
  const here = import.meta.url;
  const built = `../workers/${name}.js`;
  if (!here.endsWith('.ts')) return { script: new URL(built, here), argv: [] };
  const loader = './runSource.mjs';
  const source = new URL(`../../${workerPrograms[name]}`, here);
  return { script: new URL(loader, here), argv: [source.href] };
}
