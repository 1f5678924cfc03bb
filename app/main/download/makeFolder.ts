import { mkdirSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { callFor, serverOf } from '@base/mounts';

/** With those above it. On a disk of this machine, the way to another thread and back would take longer. */
export async function makeFolder(path: string): Promise<void> {
  if (serverOf(path)) await callFor(path, () => mkdir(path, { recursive: true }));
  else mkdirSync(path, { recursive: true });
}
