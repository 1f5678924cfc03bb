import { setUp } from './setup.mjs';

/** Sets up and builds for a script of package.json; the arguments name what it needs beside the client. */
await setUp(...process.argv.slice(2));
