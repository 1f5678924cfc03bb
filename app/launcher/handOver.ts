import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { handStartOver } from './handStartOver';

/** Before anything is installed or built: a client that runs takes the start, and keeps its files. */
await handStartOver(dirname(fileURLToPath(import.meta.url)));
