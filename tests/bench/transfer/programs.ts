import { fork, type ChildProcess } from 'node:child_process';
import { cpSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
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
  // The service's pages take their look from the client's.
  cpSync(join(root, 'app/static/styles'), join(out, 'static/styles'), { recursive: true });
}

/** The client's transfer services; they report time, memory and blocks of the event loop. */
export class ClientProgram {
  private readonly process: ChildProcess;

  constructor(
    private readonly uin: number,
    data: string,
  ) {
    this.process = fork(programPath('client'), {
      execArgv: [],
      env: { ...process.env, ZYVO_DATA: data },
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    });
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
