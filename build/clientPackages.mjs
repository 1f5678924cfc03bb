import { installSystemPackages } from './setup.mjs';

/** Goes with the packaged client: its installer runs it, since nobody else has prepared that machine. */
installSystemPackages();
