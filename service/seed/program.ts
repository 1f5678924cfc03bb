import { readSettings } from '@base/settings';
import { newTicket } from '../store/keys';
import { seedAccount } from './index';

/**
 * `npm run seed [account]`: fills the drive of that account of the local service, or of the one
 * that was created last. An account that isn't there is made.
 */
// Who asks for help wants no account of that name.
if (process.argv[2]?.startsWith('-') || process.argv.length > 3) {
  console.log('npm run seed [account]: fills its drive, or that of the account created last');
  process.exit(process.argv.length > 3 ? 1 : 0);
}

const { serviceData, account, password } = readSettings();
const newPassword = password || newTicket().slice(0, 12);

try {
  const wanted = process.argv[2] || account || undefined;
  const { name, isNew, added, colleague } = await seedAccount(
    serviceData,
    wanted,
    newPassword,
    '林一',
  );
  if (isNew) console.log(`The account "${name}" was made. Its password: ${newPassword}`);
  if (colleague) {
    console.log(
      `It has a team with the account "${colleague}". That one's password: ${newPassword}`,
    );
  }
  if (added.length > 0) console.log(`The drive of "${name}" has got: ${added.join(', ')}`);
  else console.log(`The drive of "${name}" has the samples already.`);
} catch (error) {
  console.error(`The drive can't be filled: ${(error as Error).message}`);
  process.exitCode = 1;
}
