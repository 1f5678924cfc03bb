/*
 * Compares the client's transfer services with `sha1sum` and `curl`, for one huge file and for
 * many small ones. Each case starts a service and a client program of its own, makes random files
 * in a temporary folder and hands them to `TransferBench`, which yields a ratio of speed for each
 * kind of work and then the peaks of blocking and memory. Hashing has to come first, because
 * announcing an upload needs the digests that it leaves in `files`; uploads come before downloads,
 * which look up the same files in the user's drive.
 */
import { randomBytes } from 'node:crypto';
import { closeSync, mkdirSync, mkdtempSync, openSync, rmSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import type { DiskFileUploadMsgRsp, DownloadItem } from '@protocol';
import { openSession, type TestUser } from '@service/testing';
import { freePort } from '../e2e/harness/freePort';
import type { Figure } from './index';
import type { TaskReport } from './transfer/clientTask';
import { run, timeToDisk } from './transfer/onDisk';
import { cookieOf, curlDownloads, prepareUploads } from './transfer/otherTools';
import { serviceAtRest, startOwnService } from './transfer/ownService';
import { buildPrograms, ClientProgram } from './transfer/programs';

const MEBIBYTE = 1 << 20;
const ROUNDS = 3;

/** The least that is to be reached of the other tools' speed. */
type Aims = Record<'hash' | 'upload' | 'download', number>;

/**
 * The generators do nothing until they are iterated, so choosing one case makes no files for the
 * other.
 */
export const cases = {
  large: () =>
    measure('one file of 2 GiB', 1, 2048 * MEBIBYTE, { hash: 0.9, upload: 0.8, download: 0.8 }),
  // Each download is on the disk before it takes its place, and 2,000 flushes alone can take longer than
  // all that `curl` does, for which the disk is asked only once.
  small: () =>
    measure('2,000 files of 20 KB', 2000, 20_000, { hash: 1, upload: 0.8, download: 0.45 }),
};

/**
 * Files hashed, sent and fetched by the client's services, and by `sha1sum` and `curl` on the same
 * disk and over the same road of the same service. Both sides end with checked files on the disk.
 */
async function* measure(
  what: string,
  count: number,
  size: number,
  aims: Aims,
): AsyncGenerator<Figure> {
  await buildPrograms();
  const folder = mkdtempSync(join(tmpdir(), 'transfer-bench-'));
  const address = `http://127.0.0.1:${await freePort()}`;
  const data = join(folder, 'service');
  const service = await startOwnService(address, data);
  const user = await openSession(address, 'register', 'client');
  const client = new ClientProgram(user.tickets.uin, join(folder, 'client'));
  try {
    // `curl` sends as a second user, whose drive gets nothing else: `compareUploads` checks the
    // number of files in it.
    const other = await openSession(address, 'register', 'other');
    const files = Array.from({ length: count }, (_, index) =>
      makeFile(join(folder, 'sent', `${index}.dat`), size),
    );
    yield* new TransferBench(folder, data, user, client, other).measure(what, files, aims);
  } finally {
    client.close();
    // Has to end before the folder goes, as its data lies in there.
    await service.stop();
    rmSync(folder, { recursive: true, force: true });
  }
}

interface LocalFile {
  path: string;
  size: number;
  /**
   * Empty until `hash` fills it; `announce` sends the last entry as the digest of the file.
   */
  digests: string[];
}

class TransferBench {
  /**
   * This and `memory` are peaks over all tasks, the warm-up included, in milliseconds and bytes.
   */
  private longestBlock = 0;
  private memory = 0;

  constructor(
    private readonly folder: string,
    private readonly data: string,
    private readonly user: TestUser,
    private readonly client: ClientProgram,
    private readonly other: TestUser,
  ) {}

  async *measure(what: string, files: LocalFile[], aims: Aims): AsyncGenerator<Figure> {
    await this.warmUp();
    yield this.compare(`hash ${what}`, aims.hash, ...(await this.compareHashing(files)));
    yield this.compare(`upload ${what}`, aims.upload, ...(await this.compareUploads(files)));
    yield this.compare(`download ${what}`, aims.download, ...(await this.compareDownloads(files)));
    yield {
      name: '  these block the event loop',
      figure: this.longestBlock,
      aim: 50,
      better: 'lower',
      note: 'ms, the longest',
    };
    yield {
      name: '  memory meanwhile',
      figure: this.memory / 1e6,
      aim: 300,
      better: 'lower',
      note: 'MB',
    };
  }

  /**
   * The first work of a kind also starts its worker programs, and its code is compiled on the way: a
   * client that runs for days has that behind it.
   */
  private async warmUp(): Promise<void> {
    // Eight files of five hash blocks each and 492 of a single one, so that both kinds have been
    // met before anything is compared.
    const files = Array.from({ length: 500 }, (_, index) =>
      makeFile(join(this.folder, 'first', `first${index}`), index < 8 ? 5 * MEBIBYTE : 20_000),
    );
    for (let round = 0; round < 10; round += 1) await this.hash(files);
    // Needs the digests that the rounds above have left.
    await this.upload(files);
    await this.download(files);
  }

  /** The best of some rounds in turn, all from the system's memory. */
  private async compareHashing(files: LocalFile[]): Promise<[number, number]> {
    const paths = files.map(({ path }) => path);
    const [ours, theirs]: number[][] = [[], []];
    for (let round = 0; round < ROUNDS; round += 1) {
      // The start of the `sha1sum` process counts here, while our time is taken inside the client
      // program, which is already running.
      const started = performance.now();
      await run('sha1sum', paths);
      theirs.push(performance.now() - started);
      ours.push(await this.hash(files));
    }
    return [Math.min(...ours), Math.min(...theirs)];
  }

  private async compareUploads(files: LocalFile[]): Promise<[number, number]> {
    const ours = await this.upload(files);
    await serviceAtRest(this.data);
    const answers = await announce(this.other, files);
    const { uin } = this.other.tickets;
    // Only prepares: blocks are split and requests written before the clock starts, just as our
    // own announcing isn't timed.
    const send = await prepareUploads(files, uin, answers);
    const theirs = await timeToDisk(send);
    const { file_total: arrived } = await this.other.command('DiskUserInfoGet', {});
    // Files that got lost would make `curl` look faster than it is.
    if (arrived !== files.length) throw new Error(`Of curl's files ${arrived} have arrived`);
    return [ours, theirs];
  }

  private async compareDownloads(files: LocalFile[]): Promise<[number, number]> {
    const ours = await this.download(files);
    const items = await this.find(files);
    const target = join(this.folder, 'curl');
    // Includes the check by `sha1sum`, which `curlDownloads` does itself.
    return [ours, await timeToDisk(() => curlDownloads(items, target))];
  }

  /**
   * Above 1 we are the faster: 2,000 ms of ours against 1,600 ms give 0.8, which just reaches an
   * aim of 0.8.
   */
  private compare(name: string, aim: number, ours: number, theirs: number): Figure {
    const note = `${Math.round(ours)} ms against ${Math.round(theirs)} ms`;
    return { name, figure: theirs / ours, aim, better: 'higher', note };
  }

  private async hash(files: LocalFile[]): Promise<number> {
    const wishes = files.map(({ path }) => ({ path, blockSize: MEBIBYTE }));
    const report = await this.client.ask({ type: 'hash', wishes });
    // Results come in the order of the wishes, so the index finds the file.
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
    // Timed from outside, flush included; `note` is called for the peaks alone, and its answer
    // goes unused.
    return timeToDisk(async () => this.note(await this.client.ask({ type: 'upload', wishes })));
  }

  private async download(files: LocalFile[]): Promise<number> {
    const folder = join(this.folder, 'fetched');
    const items = await this.find(files);
    // Takes the name from the file at the same index, so the items have to come in the order in
    // which `find` asked for them.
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
    return timeToDisk(async () => this.note(await this.client.ask({ type: 'download', wishes })));
  }

  private async find(files: LocalFile[]): Promise<DownloadItem[]> {
    const { dir_list: [listing] = [] } = await this.user.command('DiskDirBatchList', {
      dir_list: [{ dir_key: this.user.mainFolder }],
    });
    // Downloads are asked for by id, but only names are known here. Of two files with one name the
    // later would win, so names have to differ within the drive's folder.
    const ids = new Map(listing.file_list!.map(({ filename, file_id }) => [filename, file_id]));
    const { file_list: items = [] } = await this.user.command('DiskFileBatchDownload', {
      file_list: files.map(({ path }) => ({ file_id: ids.get(basename(path)) })),
      download_type: 0,
    });
    return items;
  }

  /**
   * Hands the time through, so that callers can record the peaks and answer in one go.
   */
  private note({ milliseconds, longestBlock, memory }: TaskReport): number {
    this.longestBlock = Math.max(this.longestBlock, longestBlock);
    this.memory = Math.max(this.memory, memory);
    return milliseconds;
  }
}

/**
 * One request after another, which keeps answers and files at the same index. The files must have
 * been hashed.
 */
async function announce(user: TestUser, files: LocalFile[]): Promise<DiskFileUploadMsgRsp[]> {
  const answers: DiskFileUploadMsgRsp[] = [];
  for (const { path, size, digests } of files) {
    const request = { pdir_key: user.mainFolder, filename: basename(path), file_size: size };
    answers.push(await user.command('DiskFileUpload', { ...request, file_sha: digests.at(-1) }));
  }
  return answers;
}

/**
 * Draws at most one mebibyte of random bytes and writes it repeatedly. Only whole blocks are
 * written, so a size above a mebibyte has to be a multiple of it.
 */
function makeFile(path: string, size: number): LocalFile {
  mkdirSync(dirname(path), { recursive: true });
  const block = randomBytes(Math.min(size, MEBIBYTE));
  const file = openSync(path, 'w');
  for (let written = 0; written < size; written += block.length) {
    // Numbers the blocks, 0 to 2,047 for 2 GiB, so that no two of a file are alike.
    block.writeUInt32LE(written / MEBIBYTE, 0);
    writeSync(file, block);
  }
  closeSync(file);
  return { path, size, digests: [] };
}
