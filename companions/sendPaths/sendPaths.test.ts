/*
 * Tests sendPaths over the real channel, with the receiving ShellUpload in the same process.
 */
import { afterEach, expect, it } from 'vitest';
import { ShellUpload } from '@main/companions';
import { sendPaths } from './sendPaths';

let client: ShellUpload | undefined;
afterEach(() => client?.destroy());

function startClient(): Promise<string[]> {
  client = new ShellUpload('linux');
  client.open();
  client.emit('uploadReady');
  return new Promise((resolve) => client!.on('upload', resolve));
}

it('hands paths to the running client, whatever their names hold', async () => {
  const uploaded = startClient();
  // A relative name is resolved against the working directory, and a file address is decoded, so
  // "1%25.png" arrives as "1%.png".
  await sendPaths(['/a;b', '文件 夹', 'file:///%E7%85%A7%E7%89%87/1%25.png']);
  expect(await uploaded).toEqual(['/a;b', `${process.cwd()}/文件 夹`, '/照片/1%.png']);
});

it('starts a client that does not run, and waits for it', async () => {
  let uploaded: Promise<string[]> | undefined;
  // Nobody listens for the first 300 ms, so only the repeated attempts can deliver the path.
  await sendPaths(['/a'], () => setTimeout(() => void (uploaded = startClient()), 300));
  expect(await uploaded).toEqual(['/a']);
});
