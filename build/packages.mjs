import { setUpPackages } from './setup.mjs';

/** Sets up for a script of package.json that runs on its packages alone. */
await setUpPackages();
