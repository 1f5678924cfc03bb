/*
 * Sends announced files and fetches items with a single `curl` process, for comparison with the
 * client. Both ways put their requests into one config file through `curl`, which answers a
 * function that starts the process; `prepareUploads` passes this on, so that its caller can time
 * the sending alone.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DiskFileUploadMsgRsp, DownloadItem } from '@protocol';
import { run } from './onDisk';

/** As many as the client sends or fetches side by side. */
const together = ['--parallel', '--parallel-immediate', '--parallel-max', '8'];
/** Counts for one request only. */
const common = 'fail\nsilent';

/** Answers the work of sending announced files by one `curl`, the blocks of each in their order. */
export async function prepareUploads(
  files: { path: string; size: number }[],
  uin: number,
  answers: DiskFileUploadMsgRsp[],
): Promise<() => Promise<unknown>> {
  const requests: string[] = [];
  for (const [index, { path, size }] of files.entries()) {
    const { check_key, server_port, block_size } = answers[index]!;
    const blocks = Math.ceil(size / block_size!);
    // With blocks of 1,000 bytes, a file of 2,500 is sent from `.00000`, `.00001` and `.00002` at
    // offsets 0, 1,000 and 2,000. The five digits have to match the padding below.
    if (blocks > 1) await run('split', ['-b', `${block_size}`, '-a', '5', '-d', path, `${path}.`]);
    for (let block = 0; block < blocks; block += 1) {
      const query = `check_key=${check_key}&uin=${uin}&offset=${block * block_size!}`;
      const part = blocks > 1 ? `${path}.${String(block).padStart(5, '0')}` : path;
      requests.push(
        [
          `url = "http://127.0.0.1:${server_port}/upload?${query}"`,
          `upload-file = "${part}"`,
          'request = "POST"',
          'header = "Content-Type: application/octet-stream"',
          'header = "Expect:"',
          'output = "/dev/null"',
          common,
        ].join('\n'),
      );
    }
  }
  // A single file goes without the parallel options, so its blocks follow one another.
  return curl(files[0]!.path, requests, files.length > 1);
}

/** The copies are checked, as the client's are. */
export async function curlDownloads(items: DownloadItem[], folder: string): Promise<void> {
  mkdirSync(folder);
  const targets = items.map((_, index) => join(folder, String(index)));
  const requests = items.map((item, index) =>
    [
      `url = "${item.https_download_url!}"`,
      `cookie = "${cookieOf(item)}"`,
      `output = "${targets[index]!}"`,
      common,
    ].join('\n'),
  );
  await curl(folder, requests, items.length > 1)();
  const { stdout } = await run('sha1sum', targets);
  // Distinguishes case, so `file_sha` has to be in small letters, as `sha1sum` prints them.
  const isWhole = items.every(({ file_sha }) => stdout.includes(file_sha!));
  if (!isWhole) throw new Error('curl has fetched something else');
}

function curl(name: string, requests: string[], isParallel: boolean): () => Promise<unknown> {
  // After `next` a request starts with fresh options, which is why each brings `common` along; the
  // parallel ones are global and stand on the command line.
  writeFileSync(`${name}.curl`, requests.join('\nnext\n'));
  return () => run('curl', [...(isParallel ? together : []), '-K', `${name}.curl`]);
}

export function cookieOf({ cookie_name, cookie_value }: DownloadItem): string {
  return `${cookie_name}=${cookie_value}`;
}
