import { spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import type { DiskFileUploadMsgRsp, DownloadItem } from '@protocol';

/** Milliseconds that the program takes. */
export function time(program: string, args: string[]): number {
  const started = performance.now();
  const { status } = spawnSync(program, args, { stdio: ['ignore', 'ignore', 'inherit'] });
  if (status !== 0) throw new Error(`${program} ended with ${status}`);
  return performance.now() - started;
}

/** One `curl` for the file: its blocks go one after another over one kept connection. */
export function curlUpload(path: string, size: number, uin: number, answer: DiskFileUploadMsgRsp) {
  const { check_key, server_port, block_size } = answer;
  const blocks = Math.ceil(size / block_size!);
  if (blocks > 1) time('split', ['-b', `${block_size}`, '-a', '5', '-d', path, `${path}.`]);
  const requests = Array.from({ length: blocks }, (_, block) => {
    const query = `check_key=${check_key}&uin=${uin}&offset=${block * block_size!}`;
    const part = blocks > 1 ? `${path}.${String(block).padStart(5, '0')}` : path;
    return [
      `url = "http://127.0.0.1:${server_port}/upload?${query}"`,
      `upload-file = "${part}"`,
      'request = "POST"',
      'header = "Content-Type: application/octet-stream"',
      'header = "Expect:"',
      'output = "/dev/null"',
    ].join('\n');
  });
  writeFileSync(`${path}.curl`, requests.join('\nnext\n'));
  return time('curl', ['-s', '-K', `${path}.curl`]);
}

export function curlDownload(item: DownloadItem, target: string): number {
  return time('curl', ['-s', '-f', '-b', cookieOf(item), '-o', target, item.https_download_url!]);
}

export function cookieOf({ cookie_name, cookie_value }: DownloadItem): string {
  return `${cookie_name}=${cookie_value}`;
}
