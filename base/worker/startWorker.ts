import { fork } from 'node:child_process';
import { Worker } from 'node:worker_threads';
import { workerPrograms, type WorkerName } from './workerPrograms';

export interface RunningWorker {
  postMessage(message: unknown): void;
  /** Only a worker that is held keeps this process alive. */
  ref(): void;
  unref(): void;
  terminate(): unknown;
}

/** Starts a worker program as a thread. */
export function startWorker(
  name: WorkerName,
  receive: (events: unknown[]) => void,
  lost: (reason: Error) => void,
): RunningWorker {
  const { script, argv } = workerScript(name);
  return new Worker(script, { argv }).on('message', receive).on('error', lost);
}

/**
 * Starts it as a process, which can be ended whatever it waits for. A thread would stay as long, and with it
 * the open files that this process closes in each program it starts: that waits for their server, too.
 */
export function startProcess(
  name: WorkerName,
  receive: (events: unknown[]) => void,
  lost: (reason: Error) => void,
): RunningWorker {
  const { script, argv } = workerScript(name);
  const child = fork(script, argv, { serialization: 'advanced' });
  child.on('message', receive as (message: unknown) => void);
  child.on('error', lost);
  child.on('exit', (code) => lost(new Error(`It ended with code ${code}`)));
  return {
    postMessage: (message) => void child.send(message as object, () => {}),
    ref() {
      child.ref();
      child.channel?.ref();
    },
    unref() {
      child.unref();
      child.channel?.unref();
    },
    terminate: () => child.kill('SIGKILL'),
  };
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
