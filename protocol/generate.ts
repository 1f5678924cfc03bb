/*
 * Compiles the protocol once and writes its three results into the generated folder, which is
 * created first because writeFileSync makes no missing folders.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { compileProtocol } from './compile';

const folder = fileURLToPath(new URL('./generated/', import.meta.url));
const { main, preload, types } = compileProtocol();
mkdirSync(folder, { recursive: true });
writeFileSync(`${folder}protocol.json`, `${JSON.stringify(main)}\n`);
writeFileSync(`${folder}protocolPreload.json`, `${JSON.stringify(preload)}\n`);
writeFileSync(`${folder}messages.ts`, types);
