import { readFileSync } from 'node:fs';

/** What a process and all that it has started hold for themselves. Only Linux tells it of others: 0 elsewhere. */
export function heldMegabytes(pid: number | string): number {
  const [, kilobytes = 0] = /^RssAnon:\s+(\d+)/m.exec(factOf(pid, 'status')) ?? [];
  const children = factOf(pid, `task/${pid}/children`).match(/\d+/g) ?? [];
  return children.reduce((sum, child) => sum + heldMegabytes(child), Number(kilobytes) / 1024);
}

/** Empty when it has ended. */
function factOf(pid: number | string, name: string): string {
  try {
    return readFileSync(`/proc/${pid}/${name}`, 'latin1');
  } catch {
    return '';
  }
}
