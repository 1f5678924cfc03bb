/**
 * Each service has a remembered session of its own. Only a refusal by the service forgets it: ended tickets
 * are replaced first.
 */
import { dirname, join } from 'node:path';
import { loggerService } from '@base/log/loggerService';
import { channelPath } from '@protocol/frames/channels';
import { CompanionConnection } from '@protocol/frames/companionConnection';
import { readSettings } from '@base/settings';
import { AccountService } from './accountService';
import { keepService } from './keepService';
import { LoginProgram } from './loginProgram';
import { Memory } from './memory';
import { SignInWindow } from './signInWindow';

/** The login program: signs the user in for the client that started it. */
const settings = readSettings();
const logger = loggerService.getLogger('login');
const memory = new Memory();
const accounts = new AccountService(settings.serviceAddress, () => memory.proxy, memory.machine);
keepService(accounts, settings).catch((error: Error) => logger.error(error.message));

new LoginProgram({
  connection: await CompanionConnection.open(channelPath('login')),
  accounts,
  memory,
  screen: new SignInWindow(join(dirname(process.argv[1]!), 'signInScreen.js'), memory),
  credentials: settings.account
    ? {
        login_type: settings.loginType === 'tolli' ? 'tolli' : 'kesh',
        account: settings.account,
        password: settings.password,
      }
    : undefined,
  log: (line) => logger.info(line),
  end: () => void loggerService.shutdown().finally(() => process.exit()),
});
