import { closeSync, openSync, readdirSync, readFileSync, readSync } from 'node:fs';

const PAGE = 4096;
/** A page's entry in `pagemap` has eight bytes. These bits of the last one: it is there, and it is a file's. */
const FILE_PAGE = 0b1010_0000;

/**
 * Megabytes that a process and all it started hold, each page counted once. Which other programs use
 * the same files, such as a browser's code, makes no difference.
 */
export function memoryOfTree(root: number): number {
  const filePages = new Map<string, Set<number>>();
  let own = 0;
  for (const pid of withDescendants(root)) {
    try {
      const rollup = readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8');
      own += Number(/^Pss_Anon:\s+(\d+)/m.exec(rollup)![1]) * 1024;
      addFilePages(pid, filePages);
    } catch (error) {
      const { code = '' } = error as NodeJS.ErrnoException;
      // It has just ended.
      if (!['ENOENT', 'ESRCH'].includes(code)) throw error;
    }
  }
  const shared = [...filePages.values()].reduce((sum, { size }) => sum + size, 0);
  return (own + shared * PAGE) / 2 ** 20;
}

function withDescendants(pid: number): number[] {
  const parents = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map((name) => [Number(name), parentOf(name)] as const);
  const descend = (above: number): number[] => [
    above,
    ...parents.flatMap(([child, parent]) => (parent === above ? descend(child) : [])),
  ];
  return descend(pid);
}

function parentOf(pid: string): number | undefined {
  try {
    return Number(/.*\) \S (\d+)/s.exec(readFileSync(`/proc/${pid}/stat`, 'utf8'))?.[1]);
  } catch {
    return undefined;
  }
}

function addFilePages(pid: number, found: Map<string, Set<number>>): void {
  const pagemap = openSync(`/proc/${pid}/pagemap`, 'r');
  try {
    for (const line of readFileSync(`/proc/${pid}/maps`, 'utf8').split('\n')) {
      const [range = '', , offset, device, inode] = line.split(/\s+/);
      if (!inode || inode === '0') continue;
      const [start, end] = range.split('-').map((address) => parseInt(address, 16) / PAGE);
      const entries = Buffer.alloc((end! - start!) * 8);
      const length = readSync(pagemap, entries, 0, entries.length, start! * 8);
      const file = `${device} ${inode}`;
      const pages = found.get(file) ?? new Set();
      found.set(file, pages);
      for (let at = 7; at < length; at += 8) {
        const isThere = (entries[at]! & FILE_PAGE) === FILE_PAGE;
        if (isThere) pages.add(parseInt(offset!, 16) / PAGE + (at >> 3));
      }
    }
  } finally {
    closeSync(pagemap);
  }
}
