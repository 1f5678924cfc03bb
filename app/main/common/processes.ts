import { execFile } from 'node:child_process';
import { readdir, readFile, readlink } from 'node:fs/promises';
import { basename } from 'node:path';
import { promisify } from 'node:util';
import { logger } from '@base/log/loggerService';

const run = promisify(execFile);

export interface FoundProcess {
  pid: number;
  ppid: number;
  /** The program's path; for a script the script's path. */
  bin: string;
}

interface ListedProcess extends FoundProcess {
  names: string[];
}

/** The running processes with exactly this name. */
export async function findProcesses(name: string): Promise<FoundProcess[]> {
  const list =
    process.platform === 'linux'
      ? await listFromProc()
      : process.platform === 'win32'
        ? await listFromWindows()
        : await listFromPs();
  return list
    .filter(({ names }) => names.includes(name))
    .map(({ pid, ppid, bin }) => ({ pid, ppid, bin }));
}

/** Ends the client's processes of this name that this process did not start. */
export async function killProcessByName(name: string): Promise<void> {
  for (const { pid, ppid, bin } of await findProcesses(name)) {
    if (pid === process.pid || ppid === process.pid || !bin.includes('ZyvoApp')) continue;
    endProcess(pid);
  }
}

/** Tells a process to end. One that has gone meanwhile, or refuses, is no reason to spare others. */
export function endProcess(pid: number, signal?: NodeJS.Signals): void {
  try {
    process.kill(pid, signal);
  } catch (error) {
    logger.error(`the process ${pid} can't be ended: ${String(error)}`);
  }
}

async function listFromProc(): Promise<ListedProcess[]> {
  const pids = (await readdir('/proc')).filter((entry) => /^\d+$/.test(entry));
  const found = await Promise.all(pids.map((pid) => readFromProc(pid).catch(() => undefined)));
  return found.filter((entry) => entry !== undefined);
}

async function readFromProc(pid: string): Promise<ListedProcess> {
  const [stat, commandLine, executable] = await Promise.all([
    readFile(`/proc/${pid}/stat`, 'utf8'),
    readFile(`/proc/${pid}/cmdline`, 'utf8'),
    readlink(`/proc/${pid}/exe`),
  ]);
  const title = stat.slice(stat.indexOf('(') + 1, stat.lastIndexOf(')'));
  const ppid = Number(stat.slice(stat.lastIndexOf(')') + 2).split(' ')[1]);
  const script = commandLine.split('\0').find((part) => /\.[cm]?js$/.test(part));
  const bin = basename(executable).startsWith('node') && script ? script : executable;
  return { pid: Number(pid), ppid, bin, names: [title, basename(bin)] };
}

async function listFromPs(): Promise<ListedProcess[]> {
  const { stdout } = await run('ps', ['-axo', 'pid=,ppid=,comm='], { maxBuffer: 16 << 20 });
  return stdout
    .split('\n')
    .map((line) => /^\s*(\d+)\s+(\d+)\s+(.+)$/.exec(line))
    .filter((match) => match !== null)
    .map(([, pid, ppid, bin]) => ({
      pid: Number(pid),
      ppid: Number(ppid),
      bin: bin!,
      names: [basename(bin!)],
    }));
}

async function listFromWindows(): Promise<ListedProcess[]> {
  const command =
    'Get-CimInstance Win32_Process | Select-Object ProcessId,ParentProcessId,Name,ExecutablePath | ConvertTo-Json -Compress';
  const { stdout } = await run('powershell.exe', ['-NoProfile', '-Command', command], {
    maxBuffer: 16 << 20,
    windowsHide: true,
  });
  const list = JSON.parse(stdout) as {
    ProcessId: number;
    ParentProcessId: number;
    Name: string;
    ExecutablePath: string | null;
  }[];
  return list.map((entry) => ({
    pid: entry.ProcessId,
    ppid: entry.ParentProcessId,
    bin: entry.ExecutablePath ?? '',
    names: [entry.Name, entry.Name.replace(/\.exe$/i, '')],
  }));
}
