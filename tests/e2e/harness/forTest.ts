import type { Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { readClientLog, type TestClient } from './testClient';
import { startDesktop, type DesktopOptions, type TestDesktop } from './testDesktop';
import { startWebBrowser, type WebBrowser } from './webBrowser';

const SHOWN_LOG_LINES = 25;

export interface DriveOptions extends DesktopOptions {
  /** Fills the drive before the client starts. */
  fill?: (desktop: TestDesktop) => unknown;
  environment?: NodeJS.ProcessEnv;
}

export interface OpenDrive extends TestDesktop {
  readonly client: TestClient;
  /** The main window. */
  readonly page: Page;
  /** Quits in order and starts again over the same data. */
  restart(): Promise<OpenDrive>;
}

/** A signed-in client with a service of its own, for the running test or its `beforeEach`. */
export async function openDrive(options: DriveOptions = {}): Promise<OpenDrive> {
  const desktop = await desktopForTest(options);
  await options.fill?.(desktop);
  const open = async (): Promise<OpenDrive> => {
    const client = await desktop.start({ environment: options.environment });
    const page = await client.window('app');
    return { ...desktop, client, page, restart: () => client.stop().then(open) };
  };
  return open();
}

/** A desktop that is removed when the running test ends; after a failure its log's end is shown. */
export async function desktopForTest(options: DesktopOptions = {}): Promise<TestDesktop> {
  const desktop = await startDesktop(options);
  onTestFinished(async ({ task }) => {
    if (task.result?.state === 'fail') {
      const log = await readClientLog(desktop.dataFolder).catch(() => 'The client wrote no log.');
      const lines = log.split('\n').slice(-SHOWN_LOG_LINES);
      console.log(lines.map((line) => line.slice(0, 200)).join('\n'));
    }
    await desktop.remove();
  });
  return desktop;
}

/** A web browser that trusts the desktop's service, and is closed when the running test ends. */
export async function webBrowserForTest(
  { serviceAddress }: TestDesktop,
  environment = process.env,
): Promise<WebBrowser> {
  const browser = await startWebBrowser(environment, serviceAddress);
  onTestFinished(() => browser.close());
  return browser;
}
