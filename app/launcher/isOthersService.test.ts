/*
 * Builds each situation from real parts: a listener on a free port, a port file that makes the
 * address the own one or not, and a claimed data folder. `isOthersService` then has to tell from
 * these whether the service belongs to somebody else.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { claimFolder } from '@base/claimFolder';
import { noteFound } from '@base/client/chosenService';
import { ownServiceFile } from '@base/settings';
import { isOthersService } from './isOthersService';

// A silent place is somebody else's only if it was noted as such before. One that answers is the
// user's own only at the own address and with the data folder in use.
it.each([
  { answers: false, expected: false },
  { answers: true, hasOwnData: true, expected: false },
  { answers: true, expected: true },
  { answers: false, wasFound: true, expected: true },
  { at: 'another address', answers: false, expected: false },
  { at: 'another address', answers: true, expected: true },
  { at: 'another address', answers: false, wasFound: true, expected: true },
])('is $expected for %o', async ({ at, answers, hasOwnData, wasFound, expected }) => {
  const folder = mkdtempSync(join(tmpdir(), 'others-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  // Closing the server again leaves a port that was free a moment ago, so connecting to it is
  // refused.
  if (answers) onTestFinished(() => void server.close());
  else await once(server.close(), 'close');

  const portFile = ownServiceFile(folder, 'port');
  mkdirSync(dirname(portFile));
  // Port 1 in the file makes the own address differ from the one that is asked about.
  writeFileSync(portFile, String(at ? 1 : port));
  const address = `http://zyvo.localhost:${port}`;
  if (wasFound) noteFound(folder, address);
  // Holds the folder as a running service would, so a second claim fails with `FolderInUse`. It
  // must stay open until the answer is there.
  const claim = hasOwnData && claimFolder(dirname(portFile));
  const settings = { applicationData: folder, serviceData: dirname(portFile) };
  expect(await isOthersService(address, { host: '127.0.0.1', port }, settings)).toBe(expected);
  if (claim) claim.close();
});
