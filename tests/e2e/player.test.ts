/*
 * Plays a film of the drive in the client's player window and follows what the service is asked
 * for meanwhile. Before each test a fresh drive is opened with the film in it, and the variables
 * shared with the callbacks are reset. watchFilm sees the film's requests, notes their key and
 * status, and can break one off while moving the service's clock. play() runs in the main page,
 * where it starts the film, answers the player's calls for a new address and turns its close event
 * into a page title that the tests can read.
 */
import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Page } from 'playwright-core';
import { beforeEach, expect, it } from 'vitest';
import type { DriveFile } from '@service/store/files';
import { itemNamed, openDrive, type TestClient } from './harness';

const hour = 60 * 60 * 1000;
const film = new URL('fixtures/film.webm', import.meta.url);

let client: TestClient;
let main: Page;
let file: DriveFile;
let timePassed: number;
let cutsFilm: boolean;
let answers: { key: string; status: number }[];

beforeEach(async () => {
  // The reset comes before openDrive, whose clock and interceptor read these variables from the
  // start.
  [timePassed, cutsFilm, answers] = [0, false, []];
  ({ client, page: main } = await openDrive({
    now: () => Date.now() + timePassed,
    intercept: watchFilm,
    async fill({ service, user }) {
      file = service.addFile(user.mainFolder, '海边.webm', await readFile(film));
    },
  }));
  // Nothing plays before the user is in.
  await itemNamed(main, '海边.webm').waitFor();
});

/** Lets go of the film halfway the first time, and two hours pass before anyone asks for the rest. */
async function watchFilm(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
  if (!request.url?.startsWith('/play?')) return false;
  const key = new URL(request.url, 'http://service').searchParams.get('key')!;
  // The close event also comes for an answer that was destroyed, so the one that is cut is
  // recorded too, in the order in which they end.
  response.on('close', () => answers.push({ key, status: response.statusCode }));
  if (!cutsFilm) return false;
  // Cleared at once, so that the requests which follow get their whole answer.
  cutsFilm = false;
  const write = response.write.bind(response) as (chunk: Buffer, sent: () => void) => boolean;
  // Sends half of the first chunk, for example 32,768 of 65,536 bytes. The connection is destroyed
  // in the callback, when that half has been passed on, and the clock has moved by then, so the
  // next request meets an expired address.
  response.write = (chunk: Buffer) =>
    write(chunk.subarray(0, chunk.length / 2), () => {
      timePassed = 2 * hour;
      response.destroy();
    });
  // The service still answers the request itself, through the write that was replaced above.
  return false;
}

/** Plays the file as the drive's view does: with fresh addresses whenever the player asks. */
function play(page: Page): Promise<unknown> {
  return page.evaluate(
    async ({ key, name }) => {
      const bridge = window.ZyvoJSBridge;
      const player = bridge.ui.player();
      const request = async () => {
        const info = await bridge.sdk.disk.checkCloudPlayFile({ file_id: key, filename: name });
        const source = info.origin_video_play_info as Record<string, string>;
        return player.play({
          uin: bridge.loginInfo.uin,
          highdefinition_url: '',
          original_url: source.https_download_url || source.download_url || '',
          fileid: key,
          folderkey: '',
          filename: name,
          createtime: 0,
          modifytime: 0,
          filesize: 0,
          viptype: 0,
          cookie: `${source.cookie_name}=${source.cookie_value}`,
        });
      };
      // The listener is there before the first request, and another file's refresh is left alone.
      player.on('refresh', ({ fileid }: { fileid: string }) => {
        if (fileid === key) void request();
      });
      player.on('close', () => (document.title = 'closed'));
      return request();
    },
    { key: file.key, name: '海边.webm' },
  );
}

const timeOf = (player: Page) =>
  player.evaluate(() => document.querySelector('video')?.currentTime ?? 0);

it('plays a film of the drive, and goes on when its address has expired; neither is written down', async () => {
  cutsFilm = true;
  await play(main);
  const player = await client.player();
  await expect.poll(() => timeOf(player)).toBeGreaterThan(0.5);
  expect(await player.title()).toBe('海边.webm');

  await player.evaluate(() => (document.querySelector('video')!.currentTime = 25));
  await expect.poll(() => timeOf(player)).toBeGreaterThan(25.5);
  // The first answer is cut, the old address is refused after two hours, and the fresh one
  // delivers the rest.
  await expect.poll(() => answers.map(({ status }) => status)).toEqual([206, 403, 206]);
  expect(answers[2].key).not.toBe(answers[0].key);

  const log = await client.log();
  // Shows that the log covers the playing; otherwise the absence of the keys would prove nothing.
  expect(log).toContain('[player service] play');
  for (const { key } of answers) expect(log).not.toContain(key);
  expect(log).not.toContain('Vantor5K=');
});

it('tells the client when its window is closed, and opens again', async () => {
  await play(main);
  const player = await client.player();
  await player.close();
  await expect.poll(() => main.title()).toBe('closed');
  await play(main);
  const again = await client.player();
  await expect.poll(() => timeOf(again)).toBeGreaterThan(0.2);
});

it('shows the film of another view in the window that is open', async () => {
  await play(main);
  const player = await client.player();
  await expect.poll(() => timeOf(player)).toBeGreaterThan(0);
  const streamOf = () => player.evaluate(() => document.querySelector('video')!.src);
  const before = await streamOf();
  // The title is set back so that 'closed' below can come from nothing but the second film taking
  // the window.
  await main.evaluate(() => (document.title = 'open'));
  await play(main);
  await expect.poll(streamOf).not.toBe(before);
  await expect.poll(() => timeOf(player)).toBeGreaterThan(0.2);
  await expect.poll(() => main.title()).toBe('closed');
});
