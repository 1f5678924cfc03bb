import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { buildWhenStale, installPackages, installSystemPackages, root } from './setup.mjs';

installPackages();
installSystemPackages();
buildWhenStale();
await import(pathToFileURL(join(root, 'out', 'launcher.js')).href);
