import { readFile, writeFile } from 'node:fs/promises';
import { logger } from '../common';

export interface Architecture {
  platform: NodeJS.Platform;
  /** Of the system, for example "x64". */
  system: string;
  /** Of this process, for example "ia32". */
  process: string;
}

/** Lets a 32-bit client on a 64-bit Windows become a 64-bit one with its next update. */
export async function changeUpdateYMLToX64(
  feedFile: string,
  feedAddress: string,
  architecture: Architecture,
): Promise<void> {
  const { platform, system, process } = architecture;
  if (platform === 'darwin' || !system.includes('64') || !process.includes('32')) return;
  try {
    const { dump, load } = await import('js-yaml');
    const feed = load(await readFile(feedFile, 'utf8')) as Record<string, unknown>;
    await writeFile(feedFile, dump({ ...feed, channel: 'latest', url: feedAddress }), 'utf8');
  } catch (error) {
    logger.error(`changeUpdateYML err ${String(error)}`);
  }
}
