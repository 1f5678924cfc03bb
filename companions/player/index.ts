import { dirname, join } from 'node:path';
import { enviroment } from '@base/client/enviroment';
import { HttpClient } from '@base/http';
import { channelPath } from '@protocol/frames/channels';
import { CompanionConnection } from '@protocol/frames/companionConnection';
import { readSettings } from '@base/settings';
import { createShell } from '@shell';
import { formerProgramEnded } from '../formerProgramEnded';
import { Memory } from '../login/memory';
import { toProxy } from '../login/toProxy';
import { PlayerProgram } from './playerProgram';
import { PlayerWindow } from './playerWindow';
import { StreamRelay } from './streamRelay';

/** The video player: plays what the client that started it sends, until its window is closed. */
const { pagesOrigin, serviceAddress, browser, playerDebugPort } = readSettings();
const client = new HttpClient({ proxy: () => toProxy(new Memory().proxy) });
const relay = await StreamRelay.open(
  {
    find: (path) => program.find(path),
    renew: () => program.renew(),
  },
  client,
);
const shell = createShell({
  name: 'ZyvoPlayer',
  title: 'Zyvo',
  version: enviroment.version_,
  dataFolder: join(enviroment.localPath, 'player'),
  pagesFolder: join(dirname(process.argv[1]!), '..', 'renderer'),
  origin: pagesOrigin,
  localServices: [relay.origin],
  browser,
  debugPort: playerDebugPort || undefined,
});
const screen = new PlayerWindow(shell);
const connection = await CompanionConnection.open(channelPath('player'));
const program = new PlayerProgram({
  connection,
  addressOf: (path) => relay.addressOf(path),
  screen,
  helpAddress: new URL('/support', serviceAddress).href,
  end: () => shell.application.exit(),
});
shell.application.once('will-quit', () => {
  relay.close();
  void connection.close();
});
await formerProgramEnded(shell);
await screen.open(program);
