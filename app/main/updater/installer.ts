import { readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Manifest } from '@base/client/manifest';
import { isFitting } from './fittingNode.mjs';

/**
 * Installs the unpacked client that this program belongs to: `node out/installer.js [folder]`. It asks for the
 * Node.js that the client needs before it loads anything that an old one can't read.
 */
const unpacked = dirname(dirname(fileURLToPath(import.meta.url)));
const client = JSON.parse(readFileSync(`${unpacked}/package.json`, 'utf8')) as Manifest;
const { node: needed } = client;
if (needed && !isFitting(needed)) {
  const [line] = needed.split('.');
  console.error(`需要 Node.js ${needed} 或更新的 ${line}.x 版本，当前是 ${process.version}`);
  process.exit(1);
}
const { install } = await import('./install');
await install(unpacked, client, process.argv[2]);
