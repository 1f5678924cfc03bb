import { createHash, createPublicKey, sign, type KeyObject } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, rename, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { dump } from 'js-yaml';
import { ZipFile } from 'yazl';
import { feedFileName, thisSystem, type UpdateInfo } from '../../app/main/updater/feed';

const [line] = process.versions.node.split('.');
/** The database in the archive is built for the line of the Node.js that packs it. */
const neededNode = line === '20' ? '20.19' : `${line}.0`;

export interface ClientPackage {
  productName: string;
  version: string;
  /** Address of the drive service that hands it out; the installed client belongs to that one. */
  service?: string;
  /** Path in the archive → file on disk. */
  files: Map<string, string>;
  /** Ed25519. */
  signingKey: KeyObject;
}

/** Writes the archive into the feed's folder, then the feed file that offers it. */
export async function publishArchive(client: ClientPackage, feed: string): Promise<UpdateInfo> {
  const { productName, version, signingKey } = client;
  const path = `${productName}-${version}-${thisSystem}.zip`;
  const archive = join(feed, path);
  await mkdir(feed, { recursive: true });
  await writeArchive(client, archive);

  const digest = createHash('sha512');
  await pipeline(createReadStream(archive), digest);
  const sha512 = digest.digest();
  const info: UpdateInfo = {
    version,
    path,
    size: (await stat(archive)).size,
    sha512: sha512.toString('base64'),
    signature: sign(null, sha512, signingKey).toString('base64'),
    node: neededNode,
  };
  const feedFile = join(feed, feedFileName());
  await writeFile(`${feedFile}.new`, dump(info, { lineWidth: -1 }));
  await rename(`${feedFile}.new`, feedFile);
  return info;
}

/** The public half as clients keep it in their settings. */
export function updateKeyOf(signingKey: KeyObject): string {
  const publicKey = createPublicKey(signingKey as never);
  return publicKey.export({ format: 'der', type: 'spki' }).toString('base64');
}

async function writeArchive(client: ClientPackage, target: string): Promise<void> {
  const { productName, version, service, files, signingKey } = client;
  const zip = new ZipFile();
  const addRecord = (name: string, record: object): void => {
    zip.addBuffer(Buffer.from(`${JSON.stringify(record, null, 2)}\n`), name);
  };
  const system = thisSystem;
  const manifest = { productName, version, service, system, node: neededNode, type: 'module' };
  addRecord('package.json', manifest);
  addRecord('settings.json', { updateKey: updateKeyOf(signingKey) });
  for (const [name, source] of files) zip.addFile(source, name);
  zip.end();
  await pipeline(zip.outputStream, createWriteStream(`${target}.new`));
  await rename(`${target}.new`, target);
}
