/*
 * Runs the built launcher as a separate process and watches which client and service come of it,
 * who ends them, and which address a later start uses. `desktop.prepare` supplies the environment
 * and access to the windows, and `spawn` runs out/launcher.js, so the build has to exist
 * beforehand. Processes are looked up by data folder and script path, which keeps several homes
 * apart. The later tests get their homes from `homeWithService`, whose `start` returns handles for
 * the windows, the exit and the service in use.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';
import { ownServiceFile } from '@base/settings';
import { seedAccount } from '@service/seed';
import { TEST_PASSWORD } from '@service/testing';
import {
  clickAway,
  desktopForTest,
  freePort,
  processesOf,
  reachesService,
  readClientLog,
} from './harness';

const launcher = fileURLToPath(new URL('../../out/launcher.js', import.meta.url));
/** Longer than the client itself tries. */
const slowService = `if (process.argv[1]?.endsWith('service/index.js'))
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 6000);`;

it('waits for its service, starts it again when it dies, and ends it with the last client', async () => {
  const desktop = await desktopForTest();
  const { dataFolder } = desktop;
  await seedAccount(join(dataFolder, 'ZyvoService'), 'lin', TEST_PASSWORD, '林一');
  const serviceAddress = `http://zyvo.localhost:${await freePort()}`;
  const services = () => processesOf(dataFolder, 'service/index.js');
  async function launch(account: string, environment = {}) {
    const prepared = await desktop.prepare({ account, serviceAddress, environment });
    const child = spawn(process.execPath, [launcher], {
      env: prepared.environment,
      stdio: 'ignore',
    });
    // Listens right after the start, because an exit that happened before the listener was there
    // would be missed.
    const ended = once(child, 'exit');
    const page = await prepared.windows().window('app');
    await page.getByText('家庭').waitFor();
    // Sends the signal, then yields the promise of the exit. That resolves to code and signal, so
    // [0, null] means the launcher ended itself in order and was not killed by SIGTERM.
    return { page, quit: () => (child.kill('SIGTERM'), ended) };
  }

  const first = await launch('lin');
  // The built service finds the files beside it.
  const picture = await fetch(`${serviceAddress.replace('zyvo.localhost', '127.0.0.1')}/icon/pdf`);
  expect(await picture.text()).toMatch(/^<svg/);
  // SIGKILL cannot be handled, so the service has no part in its own return: it is reachable again
  // only if something else starts it.
  process.kill((await services())[0], 'SIGKILL');
  await expect.poll(() => reachesService(first.page)).toBe(true);
  expect(await first.quit()).toEqual([0, null]);
  await expect.poll(services).toEqual([]);

  const delayer = join(dataFolder, 'slowService.cjs');
  await writeFile(delayer, slowService);
  // `--require` loads the script into the Node processes that inherit this variable, so the script
  // picks out the service by its path. Nothing wakes the wait, which blocks that process for the
  // full 6 seconds before its own code runs. The log must show no failed sign-in from that time.
  const second = await launch('', { NODE_OPTIONS: `--require ${delayer}` });
  expect(await readClientLog(dataFolder)).not.toContain('relq login err');

  const holder = () => readFile(join(dataFolder, 'Morvane/ZyvoApp/shell/instance.pid'), 'utf8');
  const former = await holder();
  await second.page.evaluate(() => void window.ZyvoJSBridge.logout());
  // The content changes once another process has taken over after signing out. Waiting for this
  // means that `quit` is tried with the successor in place, and that no index.js of either may
  // remain.
  await expect.poll(holder).not.toBe(former);
  await second.quit();
  await expect.poll(() => processesOf(dataFolder, '/index.js')).toEqual([]);
});

it('stays with the service that was named once, and hands later starts to the running client', async () => {
  const desktop = await desktopForTest();
  async function launch(account: string, environment = {}) {
    const serviceAddress = desktop.service.address;
    const prepared = await desktop.prepare({ account, serviceAddress, environment });
    const child = spawn(process.execPath, [launcher], {
      env: prepared.environment,
      stdio: 'ignore',
    });
    return { child, ended: once(child, 'exit'), windows: prepared.windows() };
  }
  const named = await launch('mira');
  await named.windows.window('app');
  // This start names no service and finds a client running, so it must end by itself with code 0
  // while the first one goes on.
  const second = await launch('', { ZYVO_SERVICE: '' });
  expect(await second.ended).toEqual([0, null]);
  named.child.kill('SIGTERM');
  await named.ended;

  // No client is left to take this start over, and it names no service either. The address can
  // only come from what the first start left in the home, and no service of its own may run
  // instead.
  const later = await launch('', { ZYVO_SERVICE: '' });
  const page = await later.windows.window('app');
  expect(await reachesService(page)).toBe(true);
  expect(await processesOf(desktop.dataFolder, 'service/index.js')).toEqual([]);
  later.child.kill('SIGTERM');
  await later.ended;
});

/** A home whose client runs a service of its own, with the account "lin". */
async function homeWithService() {
  const desktop = await desktopForTest();
  const { dataFolder } = desktop;
  const port = await freePort();
  await mkdir(join(dataFolder, 'ZyvoService'));
  // Fixing the port before any client starts makes the address returned below known in advance.
  await writeFile(ownServiceFile(dataFolder, 'port'), String(port));
  await seedAccount(join(dataFolder, 'ZyvoService'), 'lin', TEST_PASSWORD, '林一');
  return {
    dataFolder,
    address: `http://zyvo.localhost:${port}`,
    services: () => processesOf(dataFolder, 'service/index.js'),
    // An empty `service` leaves the choice to the home: its own service, or the one that it joined
    // earlier.
    async start(service = '') {
      const prepared = await desktop.prepare({ account: 'lin', serviceAddress: service });
      const child = spawn(process.execPath, [launcher], {
        env: prepared.environment,
        stdio: 'ignore',
      });
      const ended = once(child, 'exit');
      const windows = prepared.windows();
      return {
        ended,
        windows,
        quit: () => (child.kill('SIGTERM'), ended),
        /** The service whose drive the main window shows. */
        async drive() {
          const page = await windows.window('app');
          await page.getByText('家庭').waitFor();
          return page.evaluate(() => window.ZyvoJSBridge.env.serviceAddress);
        },
      };
    },
  };
}

it('joins the service of another home and comes back, and puts none of its own in its place', async () => {
  const [owner, guest] = await Promise.all([homeWithService(), homeWithService()]);
  const owners = await owner.start();
  expect(await owners.drive()).toBe(owner.address);
  const alone = await guest.start();
  expect(await alone.drive()).toBe(guest.address);

  // A start that names another service replaces the running client, which ends with code 0. The
  // guest's own service then has no client left and must end as well.
  const joined = await guest.start(owner.address);
  expect(await alone.ended).toEqual([0, null]);
  expect(await joined.drive()).toBe(owner.address);
  await expect.poll(guest.services).toEqual([]);
  await joined.quit();

  await owners.quit();
  await expect.poll(owner.services).toEqual([]);
  // The guest still holds to the joined address, where nothing answers now. It must wait and say
  // so, and turn to its own service only when the user asks for that.
  const waiting = await guest.start();
  const connecting = await waiting.windows.window('connecting');
  await connecting.getByText(`${owner.address} 还没有应答`).waitFor();
  expect(await guest.services()).toEqual([]);
  await clickAway(connecting.getByText('使用本机网盘'));
  expect(await waiting.drive()).toBe(guest.address);
});

it('names an address where no service answers, and forgets it', async () => {
  const home = await homeWithService();
  const missing = `http://127.0.0.1:${await freePort()}`;
  const lost = await home.start(missing);
  const connecting = await lost.windows.window('connecting');
  await connecting.getByText(`${missing} 还没有应答`).waitFor();
  await lost.quit();
  // Unlike a service that was joined, an address that never answered is not kept, so a start
  // without a name shows the home's own drive.
  const later = await home.start();
  expect(await later.drive()).toBe(home.address);
});

it('opens the own service where it has been moved to, though a client runs', async () => {
  const home = await homeWithService();
  const former = await home.start();
  expect(await former.drive()).toBe(home.address);
  const port = await freePort();
  // The running client still uses the former port. The next start has to notice the new number,
  // replace that client and bring up the service there.
  await writeFile(ownServiceFile(home.dataFolder, 'port'), String(port));
  const later = await home.start();
  expect(await former.ended).toEqual([0, null]);
  expect(await later.drive()).toBe(`http://zyvo.localhost:${port}`);
  await later.quit();
});
