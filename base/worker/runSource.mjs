import { register } from 'tsx/esm/api';

/** Threads don't take over the loader that runs the sources of the main thread. */
register();
await import(process.argv[2]);
