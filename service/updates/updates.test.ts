/*
 * Runs the install command of the download page for real. It publishes a tiny client into the feed
 * of a test service, takes the command from the page and executes it in a shell, so that the feed
 * record, the page, the archive and the digest check must all agree.
 */
import { execFile } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, it, onTestFinished } from 'vitest';
import { publishArchive } from '../../build/package/archive';
import { startTestService } from '../testing';

it('hands out a client by one command, which knows the service', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  const installer = join(service.dataFolder, 'installer.js');
  writeFileSync(installer, "console.log('installed for', process.env.ZYVO_SERVICE);");
  const { privateKey: signingKey } = generateKeyPairSync('ed25519');
  const files = new Map([['out/installer.js', installer]]);
  const client = { productName: 'Zyvo', version: '5.2.1', files, signingKey };
  // This has to be finished before the page is fetched, since the page lists what the folder holds
  // at that moment.
  await publishArchive(client, join(service.dataFolder, 'updates', 'feed'));

  const page = await (await fetch(`${service.address}/update/`)).text();
  const [, shown = ''] = /<pre>([^]*)<\/pre>/.exec(page) ?? [];
  // Turns numeric character references back into what a browser would show and a person would
  // copy: code 39 becomes an apostrophe.
  const command = shown.replace(/&#(\d+);/g, (_, code: string) =>
    String.fromCharCode(Number(code)),
  );
  const { stdout } = await promisify(execFile)('sh', ['-c', command]);
  expect(stdout).toBe(`installed for ${service.address}\n`);
});
