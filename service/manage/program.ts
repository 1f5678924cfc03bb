import { join } from 'node:path';
import { readSettings } from '@base/settings';
import { Store } from '../store';
import { manage } from './index';

/** `npm run manage`: orders for the local service, whether it runs or not. */
try {
  const store = Store.open(join(readSettings().serviceData, 'drive.db'));
  try {
    console.log(await manage(store, process.argv.slice(2)));
  } finally {
    store.close();
  }
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
