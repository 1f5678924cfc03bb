import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it, onTestFinished } from 'vitest';
import { browserCookie, startTestService } from '@service/testing';

const root = fileURLToPath(new URL('../..', import.meta.url));
/** Stands for what the client fills in: an item's key, or a query that names one. */
const FILLED_IN = 'filled-in';
const NO_ROAD = 'There is nothing here';
/** What lies there depends on what was published. */
const updates = /^\/update\/./;

/** Every path that stands as a text in a source file that makes addresses of the service. */
function knownPaths(): string[] {
  const paths = ['app', 'companions', 'resting']
    .flatMap((folder) =>
      readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).map((file) =>
        join(root, folder, file),
      ),
    )
    .filter((file) => /(?<!\.test)\.(ts|vue)$/.test(file))
    .map((file) => readFileSync(file, 'utf8'))
    .filter((source) => /\b(service|promotion)Address\(|, (\S+\.)?serviceAddress\)/.test(source))
    .flatMap((source) => [...source.matchAll(/(?<!path: )(['`])(\/\w.*?)\1/g)])
    .map(([, , path]) => path!.replace(/\$\{.*?\}/g, FILLED_IN));
  return [...new Set(paths)].filter((path) => !updates.test(path));
}

it('answers every address that the client knows', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  const cookie = await browserCookie(service, await service.addUser('mira'));
  const paths = knownPaths();
  expect(paths).toEqual(
    expect.arrayContaining(['/disk/cleardir', '/browser', '/promly/GetAds', '/feedback']),
  );

  const isMissing = async (path: string, method: string) => {
    const answer = await fetch(service.address + path, { method, headers: { cookie } });
    const hasRoad = (await answer.text()) !== NO_ROAD;
    // A page may well say that an item is gone which this test has made up.
    const mayBeGone = hasRoad && path.includes(FILLED_IN);
    return answer.status >= 500 || (answer.status === 404 && !mayBeGone);
  };
  const missing = [];
  for (const path of [...paths, '/favicon.ico', '/no-such-page']) {
    if ((await isMissing(path, 'GET')) && (await isMissing(path, 'POST'))) missing.push(path);
  }
  expect(missing).toEqual(['/no-such-page']);
});
