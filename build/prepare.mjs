import { buildWhenStale, installPackages, installSystemPackages } from './setup.mjs';

/** Sets up and builds for a script of package.json; the arguments name what it needs beside the client. */
installPackages();
installSystemPackages(...process.argv.slice(2));
buildWhenStale();
