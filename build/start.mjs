import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { root, setUp } from './setup.mjs';

const run = (name) => import(pathToFileURL(join(root, 'out', name)).href);

// A build that isn't there, or not whole, has no client that runs.
await run('handOver.js').catch(() => {});
await setUp();
await run('launcher.js');
