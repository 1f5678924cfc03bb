import { open } from 'node:fs/promises';

const LENGTH = 1024;

/** The first bytes of a file, a letter each: its kind is told by them, and not by its name. */
export async function readHead(path: string): Promise<string> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(LENGTH), 0, LENGTH, 0);
    return buffer.toString('latin1', 0, bytesRead);
  } finally {
    await file.close();
  }
}
