import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { readSettings } from '../../base/settings';
import { isThisMachine } from '../../base/settings/localAddress';
import { isWebAddress } from '../../base/webAddresses';
import { publishArchive } from './archive';
import { clientFiles } from './clientFiles';
import { nextVersion } from './nextVersion';
import { offer } from './offer';
import { readSigningKey } from './signingKey';

/**
 * Builds and packs the client, signs it and puts it into the feed of the service:
 * `npm run package -- --offer "What is new"`. The client asks its users only once a version is
 * offered.
 */
const options = {
  /** Instead of the next one. */
  version: { type: 'string' },
  /** Folder that holds the rules and the feed. */
  updates: { type: 'string' },
  /** File of the private key. */
  key: { type: 'string' },
  /** Offers the version to everybody, with this message. */
  offer: { type: 'string' },
  /** Leaves the users no choice. */
  force: { type: 'boolean' },
} as const;
const values = readOptions();

const root = resolve(fileURLToPath(new URL('../..', import.meta.url)));
const { productName, version: ownVersion } = JSON.parse(
  readFileSync(join(root, 'package.json'), 'utf8'),
) as { productName: string; version: string };
const { applicationData, serviceData, serviceAddress } = readSettings();
const updates = values.updates ?? join(serviceData, 'updates');
const key = values.key ?? join(applicationData, 'ZyvoRelease', 'signing-key.pem');

const isForOthers =
  isWebAddress(serviceAddress) && !isThisMachine(new URL(serviceAddress).hostname);

const feed = join(updates, 'feed');
const version = await nextVersion(ownVersion, feed, values.version).catch(stop);

// Whoever hands it out runs the one in `out/` meanwhile.
const built = mkdtempSync(join(tmpdir(), 'zyvo-package-'));
process.once('exit', () => rmSync(built, { recursive: true, force: true }));
const building = ['--import', 'tsx', 'build/index.ts', '--into', built];
const { status } = spawnSync(process.execPath, building, { cwd: root, stdio: 'inherit' });
if (status !== 0) process.exit(1);

const { path, size } = await publishArchive(
  {
    productName,
    version,
    service: isForOthers ? new URL(serviceAddress).origin : undefined,
    files: clientFiles(root, built),
    signingKey: readSigningKey(key),
  },
  feed,
);
console.log(`${join(feed, path)}: ${(size / 1e6).toFixed(1)} MB`);
if (isForOthers) {
  console.log(`People find it at ${new URL('/update/', serviceAddress).href}`);
} else {
  console.log(
    'Only this machine reaches its service, so only its own clients can have this version. For those ' +
      'of others, run "npm run manage network on" first.',
  );
}
if (values.offer !== undefined) {
  const rule = { version, url: 'feed/', message: values.offer, force: values.force ?? false };
  offer(rule, join(updates, 'production.json'));
  console.log(`Version ${version} is offered`);
}

function readOptions() {
  try {
    const { values } = parseArgs({ options });
    if (values.offer?.trim() === '') throw new Error("The text after '--offer' is empty");
    return values;
  } catch (error) {
    return stop(error as Error);
  }
}

function stop({ message }: Error): never {
  console.error(message);
  console.error('To offer a version: npm run package -- --offer "What is new"');
  process.exit(1);
}
