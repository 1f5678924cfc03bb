import { readSettings } from '@base/settings';
import { newTicket } from '../store/keys';
import { seedAccount } from './index';

/** Run by hand (`npm run seed`): fills the drive of a new account of the local service. */
const { serviceData, account, password } = readSettings();
const name = account || 'linyi';
const chosenPassword = password || newTicket().slice(0, 12);

await seedAccount(serviceData, name, chosenPassword, '林一');
console.log(`Account "${name}" is ready. Its password: ${chosenPassword}`);
