import { fork, type ChildProcess } from 'node:child_process';
import { get } from 'node:http';
import { dirname, join, resolve } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { manyFileThreads } from '@base/diskFlush';
import { alias } from '@build/aliases';
import { programs } from '../../../build/entries';
import type { ClientTask, TaskReport } from './clientTask';

const root = resolve(dirname(fileURLToPath(import.meta.url)), '../../..');
/** Where no other build clears it away, and where the programs find their packages. */
const out = join(root, 'node_modules', '.cache', 'transfer-bench');

export function programPath(name: 'service' | 'client'): string {
  return join(out, name, 'index.js');
}

/** Built as for users: programs that run from source are larger and slower. */
export async function buildPrograms(): Promise<void> {
  const wanted = Object.entries(programs).filter(([name]) => /^(service|workers)\//.test(name));
  const input = {
    ...Object.fromEntries(wanted),
    'client/index': 'tests/bench/transfer/clientProgram.ts',
  };
  await build({
    root,
    configFile: false,
    resolve: { alias },
    logLevel: 'warn',
    build: {
      ssr: true,
      target: 'node20',
      outDir: out,
      emptyOutDir: true,
      minify: false,
      rollupOptions: {
        input,
        output: { entryFileNames: '[name].js', chunkFileNames: 'chunks/[name]-[hash].js' },
      },
    },
  });
}

export async function startService(
  address: string,
  data: string,
  program = programPath('service'),
): Promise<ChildProcess> {
  const environment = { ZYVO_SERVICE: address, ZYVO_SERVICE_DATA: data, ...manyFileThreads };
  const service = start(program, environment);
  for (let tries = 0; !(await answers(address)); tries += 1) {
    if (tries === 100) throw new Error('The service does not answer');
    await delay(100);
  }
  return service;
}

/** The client's transfer services; they report time, memory and blocks of the event loop. */
export class ClientProgram {
  private readonly process: ChildProcess;

  constructor(
    private readonly uin: number,
    data: string,
  ) {
    this.process = start(programPath('client'), { ZYVO_DATA: data });
  }

  ask(task: Omit<ClientTask, 'uin'>): Promise<TaskReport> {
    return new Promise((resolve, reject) => {
      const ended = () => reject(new Error('The client program ended'));
      this.process.once('exit', ended);
      this.process.once('message', (report: TaskReport) => {
        this.process.off('exit', ended);
        if (report.failure) reject(new Error(report.failure));
        else resolve(report);
      });
      this.process.send({ ...task, uin: this.uin });
    });
  }

  close(): void {
    this.process.kill('SIGKILL');
  }
}

function start(program: string, environment: NodeJS.ProcessEnv): ChildProcess {
  return fork(program, {
    execArgv: [],
    env: { ...process.env, ...environment },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
}

function answers(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    get(address, (response) => {
      response.resume();
      resolve(true);
    }).on('error', () => resolve(false));
  });
}
