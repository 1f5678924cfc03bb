/*
 * Measures inside a real page what the transfers of many files cost that page. The function
 * `transfer` is sent there as source text, so it can use nothing of this module: only its
 * argument, the page's globals and what it declares itself. Eight workers share the list of paths;
 * each sends a file and, if wanted, fetches it again before it takes the next. Their calls go
 * through `timed`, which adds to one shared set of costs.
 */
import type { Page } from 'playwright-core';
import type { DownloadInfo, TransferCallback, TransferEvent, UploadInfo } from '@bridge';

export interface TransferWishes {
  paths: string[];
  /** Key of the cloud folder. */
  folder: string;
  /** Where every file is fetched to again; without it they are only sent. */
  fetchTo?: string;
}

export interface TransferCosts {
  milliseconds: number;
  /** Milliseconds for which calls of the bridge held the page. */
  blocked: number;
  /** How many of them waited for the main process. */
  questions: number;
}

/** Makes every call in a real window that a transfer makes for a file, eight files at a time. */
export async function transferInPage(page: Page, wishes: TransferWishes): Promise<TransferCosts> {
  // Some compilers wrap functions in `__name`.
  await page.evaluate('window.__name = (named) => named');
  return page.evaluate(transfer, wishes);
}

interface WindowGlobals {
  calcFileMd5: (path: string) => Promise<string>;
  remoteRequire: (name: 'exifr') => { parse(path: string): Promise<unknown> };
}

async function transfer({ paths, folder, fetchTo }: TransferWishes): Promise<TransferCosts> {
  const { upload, download, fs, sdk } = window.ZyvoJSBridge;
  const { calcFileMd5, remoteRequire } = window as unknown as WindowGlobals;
  // Comes before the clock starts and outside `timed`, so this first call is in none of the costs.
  remoteRequire('exifr');
  const costs = { milliseconds: 0, blocked: 0, questions: 0 };
  /** The window's own work asks questions too; only those within a call count. */
  let asked = 0;
  // Counts just the synchronous part of a call. One that returns its promise after 2 ms and
  // settles after 300 adds 2 to `blocked`; if `asked` went from 7 to 9 meanwhile, it adds 2 to
  // `questions`. Wrapping an `await` inside would not measure the wait either.
  const timed = <Result>(call: () => Result): Result => {
    const [started, askedBefore] = [performance.now(), asked];
    const result = call();
    costs.questions += asked - askedBefore;
    costs.blocked += performance.now() - started;
    return result;
  };
  // Turns a transfer's events into a promise: it settles on "done" or "fail", and other events
  // pass unheeded. The return of `start` settles nothing, but its rejection does, or the wait
  // would have no end.
  const ended = (start: (callback: TransferCallback) => unknown) =>
    new Promise<Extract<TransferEvent, { type: 'done' }>['data']>((resolve, reject) => {
      const callback: TransferCallback = (event) => {
        if (event.type === 'done') resolve(event.data);
        if (event.type === 'fail') reject(new Error(event.error.msg));
      };
      Promise.resolve(timed(() => start(callback))).catch(reject);
    });

  const send = async (id: string, path: string) => {
    // Not awaited until the item is put together, so the hash and the encryption run side by side.
    const md5 = timed(() => calcFileMd5(path));
    const { file_sha: fileSha1 = [], file_size } = await ended((callback) =>
      upload.startEncrypt(upload.createEncrypt(id, path, callback), 1 << 20),
    );
    if (path.endsWith('.ts')) await timed(() => upload.getVideoInfo(path));
    // A picture that cannot be parsed does not fail its transfer.
    if (path.endsWith('.jpg'))
      await timed(() => remoteRequire('exifr').parse(path)).catch(() => {});
    const item = {
      pdir_key: folder,
      filename: path.split('/').at(-1)!,
      file_size,
      file_sha: fileSha1.at(-1),
      file_md5: await md5,
      file_exist_option: 6,
    };
    const answer = await timed(() => sdk.disk.checkUploadFile(item));
    const info = {
      fileSha1,
      checkKey: answer.check_key,
      serverName: answer.server_name,
      serverIp: answer.inside_upload_ip,
      serverPort: answer.server_port,
      blockSize: answer.block_size,
      channelCount: 4,
      extChannelCount: 1,
    } as UploadInfo;
    // With `file_exist` set, the upload is left out; the `file_id` of the same answer serves in
    // both cases.
    if (!answer.file_exist) {
      await ended((callback) => upload.startUpload(upload.createUpload(id, path, info, callback)));
    }
    timed(() => console.log('sent', id));
    return { file_id: answer.file_id, pdir_key: folder, filename: item.filename };
  };

  const fetchAgain = async (id: string, file: Awaited<ReturnType<typeof send>>, parent: string) => {
    // The folder is asked for under the file's index, not its name, so files of equal names from
    // different folders can be fetched side by side.
    const place = `${parent}/${await timed(() => fs.checkFoldernameConflict(parent, id))}`;
    await new Promise((resolve) => timed(() => fs.createDirectory(place, resolve)));
    const address = (await timed(() => sdk.disk.checkDownloadFile(0, file)))!;
    const info = {
      filename: file.filename,
      fileSize: address.file_size,
      fileSha1: address.file_sha,
      downloadUrl: address.https_download_url,
      downloadIp: address.outside_download_ip,
      channelCount: 3,
      blockSize: 1 << 19,
      cookie: { Cookie: `${address.cookie_name}=${address.cookie_value}` },
    } as DownloadInfo;
    // The outer `timed` is over at the first `await`, so `startDownload` needs one of its own and
    // is not counted twice.
    await ended(async (callback) => {
      const { fileId } = await download.createDownload(id, place, info, false, callback);
      timed(() => download.startDownload(fileId));
    });
    // Deleting serves as the test here: it is expected to fail, and a success means that the
    // unfinished file was still there.
    const leftOver = await timed(() => fs.deleteFile(`${place}/${file.filename}.zvdl`)).then(
      () => true,
      () => false,
    );
    if (leftOver) throw new Error(`${file.filename} has left its unfinished data behind`);
  };

  // Has to be in place before the first worker starts. Each request sent raises `asked`, and
  // `timed` picks out those that fall within a call.
  const { XMLHttpRequest: Request } = window;
  window.XMLHttpRequest = class extends Request {
    override send(body?: string): void {
      asked += 1;
      super.send(body);
    }
  };
  // One iterator for all workers: each path is handed out once, to whoever is free. With three
  // paths, five of the eight workers end at once.
  const waiting = paths.entries();
  const started = performance.now();
  const takeNext = async () => {
    for (const [index, path] of waiting) {
      const file = await send(String(index), path);
      if (fetchTo) await fetchAgain(String(index), file, fetchTo);
    }
  };
  // Turns a rejection with something other than an Error into one whose message is its JSON, so
  // that its fields can be read in the test.
  await Promise.all(Array.from({ length: 8 }, takeNext)).catch((error: unknown) => {
    throw error instanceof Error ? error : new Error(JSON.stringify(error));
  });
  window.XMLHttpRequest = Request;
  return { ...costs, milliseconds: performance.now() - started };
}
