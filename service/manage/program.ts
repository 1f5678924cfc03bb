import { readSettings } from '@base/settings';
import { giveOrder } from '../orders';

/** `npm run manage`: orders for the local service, whether it runs or not. */
try {
  // npm runs its scripts in the project's folder, wherever it was called.
  const folder = process.env.INIT_CWD ?? process.cwd();
  const order = { words: process.argv.slice(2), folder };
  console.log(await giveOrder(readSettings().serviceData, 'manage', order));
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
