import { randomBytes } from 'node:crypto';
import { closeSync, mkdirSync, mkdtempSync, openSync, rmSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import type { DiskFileUploadMsgRsp, DownloadItem } from '@protocol';
import { openSession, type TestUser } from '@service/testing';
import { freePort } from '../e2e/harness/freePort';
import type { Figure } from './index';
import type { TaskReport } from './transfer/clientTask';
import { cookieOf, curlDownload, curlUpload, time } from './transfer/otherTools';
import { buildPrograms, ClientProgram, startService } from './transfer/programs';

const MEBIBYTE = 1 << 20;
const LARGE_SIZE = 2048 * MEBIBYTE;
const SMALL_SIZE = 20_000;
const SMALL_COUNT = 2_000;
/** Starting `curl` takes the same time for every file, so some of them tell about all. */
const CURL_COUNT = 100;

/**
 * One large file and many small ones, hashed, sent and fetched by the client's services, and by
 * `sha1sum` and `curl` on the same disk and over the same road of the same service.
 */
export async function measure(): Promise<Figure[]> {
  await buildPrograms();
  const folder = mkdtempSync(join(tmpdir(), 'transfer-bench-'));
  const address = `http://127.0.0.1:${await freePort()}`;
  const service = await startService(address, join(folder, 'service'));
  const user = await openSession(address, 'register', 'client');
  const client = new ClientProgram(user.tickets.uin, join(folder, 'client'));
  try {
    const other = await openSession(address, 'register', 'other');
    return await new TransferBench(folder, user, client, other).measure();
  } finally {
    client.close();
    service.kill('SIGKILL');
    rmSync(folder, { recursive: true, force: true });
  }
}

interface LocalFile {
  path: string;
  size: number;
  digests: string[];
}

class TransferBench {
  private readonly figures: Figure[] = [];
  private longestBlock = 0;
  private memory = 0;

  constructor(
    private readonly folder: string,
    private readonly user: TestUser,
    private readonly client: ClientProgram,
    private readonly other: TestUser,
  ) {}

  async measure(): Promise<Figure[]> {
    mkdirSync(join(this.folder, 'small'));
    const small = Array.from({ length: SMALL_COUNT }, (_, index) =>
      makeFile(join(this.folder, 'small', `${index}.dat`), SMALL_SIZE),
    );
    const large = [makeFile(join(this.folder, 'large'), LARGE_SIZE)];
    await this.warmUp(small);
    await this.compareHashing('hash one file of 2 GiB', 0.9, large);
    await this.compareHashing('hash 2,000 files of 20 KB', 1, small);
    await this.compareUploads('upload one file of 2 GiB', 0.8, large);
    await this.compareUploads('upload 2,000 files of 20 KB', 1, small);
    await this.compareDownloads('download one file of 2 GiB', 0.8, large);
    await this.compareDownloads('download 2,000 files of 20 KB', 1, small);
    const note = 'ms, the longest while all of this ran';
    const loop = { name: 'transfers block the event loop', figure: this.longestBlock, aim: 50 };
    const memory = { name: 'memory while transferring', figure: this.memory / 1e6, aim: 300 };
    this.figures.push(
      { ...loop, better: 'lower', note },
      { ...memory, better: 'lower', note: 'MB' },
    );
    return this.figures;
  }

  /**
   * The first work of a kind also starts its worker programs, and its code is compiled on the way: a
   * client that runs for days has that behind it.
   */
  private async warmUp(small: LocalFile[]): Promise<void> {
    for (let round = 0; round < 5; round += 1) await this.hash(small);
    const files = Array.from({ length: 8 }, (_, index) =>
      makeFile(join(this.folder, `first${index}`), 5 * MEBIBYTE),
    );
    await this.hash(files);
    await this.upload(files);
    await this.download(files);
  }

  private async compareHashing(name: string, aim: number, files: LocalFile[]): Promise<void> {
    const paths = files.map(({ path }) => path);
    time('sha1sum', paths);
    const theirs = time('sha1sum', paths);
    this.compare(name, aim, await this.hash(files), theirs, 'sha1sum');
  }

  private async compareUploads(name: string, aim: number, files: LocalFile[]): Promise<void> {
    const ours = await this.upload(files);
    const chosen = files.slice(0, CURL_COUNT);
    const answers = await announce(this.other, chosen);
    const { uin } = this.other.tickets;
    const times = chosen.map(({ path, size }, index) =>
      curlUpload(path, size, uin, answers[index]),
    );
    this.compare(name, aim, ours, sum(times) * (files.length / chosen.length), 'curl');
  }

  private async compareDownloads(name: string, aim: number, files: LocalFile[]): Promise<void> {
    const ours = await this.download(files);
    const chosen = await this.find(files.slice(0, CURL_COUNT));
    const times = chosen.map((item, index) =>
      curlDownload(item, join(this.folder, 'fetched', `${index}.curl`)),
    );
    this.compare(name, aim, ours, sum(times) * (files.length / chosen.length), 'curl');
  }

  private compare(name: string, aim: number, ours: number, theirs: number, tool: string): void {
    const note = `${Math.round(ours)} ms, ${tool} ${Math.round(theirs)} ms`;
    this.figures.push({ name, figure: theirs / ours, aim, better: 'higher', note });
  }

  private async hash(files: LocalFile[]): Promise<number> {
    const wishes = files.map(({ path }) => ({ path, blockSize: MEBIBYTE }));
    const report = await this.client.ask({ type: 'hash', wishes });
    report.results.forEach((digests, index) => (files[index].digests = digests));
    return this.note(report);
  }

  private async upload(files: LocalFile[]): Promise<number> {
    const answers = await announce(this.user, files);
    const wishes = files.map(({ path, digests }, index) => {
      const answer = answers[index];
      const info = {
        checkKey: answer.check_key!,
        fileSha1: digests,
        serverName: answer.server_name,
        serverIp: answer.inside_upload_ip!,
        serverPort: answer.server_port!,
        channelCount: answer.channel_count!,
        extChannelCount: answer.ext_channel_count!,
        blockSize: answer.block_size!,
      };
      return { path, info };
    });
    return this.note(await this.client.ask({ type: 'upload', wishes }));
  }

  private async download(files: LocalFile[]): Promise<number> {
    const folder = join(this.folder, 'fetched');
    const items = await this.find(files);
    const wishes = items.map((item, index) => {
      const info = {
        filename: basename(files[index].path),
        fileSize: item.file_size!,
        fileSha1: item.file_sha!,
        downloadUrl: item.https_download_url!,
        downloadIp: item.outside_download_ip!,
        speedLimit: 204_800,
        highPrority: true,
        channelCount: item.concurrent!,
        blockSize: item.block_size!,
        cookie: { Cookie: cookieOf(item) },
      };
      return { folder, info };
    });
    return this.note(await this.client.ask({ type: 'download', wishes }));
  }

  private async find(files: LocalFile[]): Promise<DownloadItem[]> {
    const { dir_list: [listing] = [] } = await this.user.command('DiskDirBatchList', {
      dir_list: [{ dir_key: this.user.mainFolder }],
    });
    const ids = new Map(listing.file_list!.map(({ filename, file_id }) => [filename, file_id]));
    const { file_list: items = [] } = await this.user.command('DiskFileBatchDownload', {
      file_list: files.map(({ path }) => ({ file_id: ids.get(basename(path)) })),
      download_type: 0,
    });
    return items;
  }

  private note({ milliseconds, longestBlock, memory }: TaskReport): number {
    this.longestBlock = Math.max(this.longestBlock, longestBlock);
    this.memory = Math.max(this.memory, memory);
    return milliseconds;
  }
}

async function announce(user: TestUser, files: LocalFile[]): Promise<DiskFileUploadMsgRsp[]> {
  const answers: DiskFileUploadMsgRsp[] = [];
  for (const { path, size, digests } of files) {
    const request = { pdir_key: user.mainFolder, filename: basename(path), file_size: size };
    answers.push(await user.command('DiskFileUpload', { ...request, file_sha: digests.at(-1) }));
  }
  return answers;
}

function makeFile(path: string, size: number): LocalFile {
  const block = randomBytes(Math.min(size, MEBIBYTE));
  const file = openSync(path, 'w');
  for (let written = 0; written < size; written += block.length) {
    block.writeUInt32LE(written / MEBIBYTE, 0);
    writeSync(file, block);
  }
  closeSync(file);
  return { path, size, digests: [] };
}

function sum(numbers: number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}
