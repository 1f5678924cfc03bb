import { spawn, type ChildProcess, type SpawnOptions } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { within } from '@base/functions';
import { Connection } from './connection';
import { findBrowser } from './findBrowser';
import { formerBrowserEnded } from './formerBrowser';
import { hostRules } from './reach';
import { PipeTransport } from './transport';

export interface BrowserSettings {
  /** Names the program's windows for the desktop. */
  name: string;
  /** Address of the page with which the browser comes up; none: it comes up without a window. */
  startPage?: string;
  /** Path of the browser's program; empty: looked for on PATH. */
  executable?: string;
  profileFolder: string;
  headless: boolean;
  /** Told to the browser, so that it and the shell count in the same units. */
  scaleFactor?: number;
  debugPort?: number;
  environment: NodeJS.ProcessEnv;
  /** Origin of the program's own pages. */
  servedOrigin: string;
  /** Addresses of this machine or network that those pages may use. */
  localServices: string[];
  /** The service to which all cookies belong. */
  cookiesOf: string;
  /** The proxy for all that is not this machine. */
  proxyAddress: string;
}

/** The browser refuses this port by itself, so what is sent there never opens a connection. */
const NOWHERE = 'http://127.0.0.1:9/';
const unwantedFeatures = [
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'GlobalMediaControls',
  'PaintHolding',
  'NetworkTimeServiceQuerying',
  'AutofillServerCommunication',
  // A page is asked for at the address that the program gave.
  'HttpsUpgrades',
  // Pages of the address bar and a spare process, which would compete with the first window.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'PreloadTopChromeWebUI',
  'SpareRendererForSitePerProcess',
];
const shownAddresses = ['http://*', 'https://*', 'data:*', 'blob:*', 'devtools:*'];
const LONGEST_CLOSE = 10_000;
const LONGEST_REASON = 1000;
const REASON_COMES_WITHIN = 1000;

/** The browser's process. It ends when its pipes close, so it never outlives this one. */
export class BrowserProcess {
  readonly connection: Connection;
  /** Resolves at the end of the process. */
  readonly hasFailed: Promise<boolean>;
  private readonly child: ChildProcess;
  private readonly secondStarts = new Set<ChildProcess>();
  private isClosing = false;
  /** The first that it reports, which is complete when its streams have closed. */
  private reports = '';
  private readonly streamsClosed: Promise<unknown>;

  private constructor(
    private readonly executable: string,
    private readonly settings: BrowserSettings,
  ) {
    this.child = spawn(
      executable,
      [...this.commonArguments(), '--remote-debugging-pipe', ...this.startWindow()],
      this.spawnOptions('pipe'),
    );
    this.hasFailed = new Promise((resolve) => {
      this.child.once('exit', (code) => resolve(code !== 0)).once('error', () => resolve(false));
    });
    this.streamsClosed = new Promise((resolve) => this.child.once('close', resolve));
    this.child.once('error', ({ message }) => (this.reports += message));
    this.child.stderr!.setEncoding('utf8').on('data', (text: string) => {
      if (this.reports.length < LONGEST_REASON) this.reports += text;
    });
    const [, , , output, input] = this.child.stdio;
    this.connection = new Connection(new PipeTransport(output as Writable, input as Readable));
  }

  get id(): number | undefined {
    return this.child.pid;
  }

  static async start(settings: BrowserSettings): Promise<BrowserProcess> {
    const executable = settings.executable || findBrowser(settings.environment);
    await formerBrowserEnded(settings.profileFolder);
    prepareProfile(settings.profileFolder);
    forgetOthersCookies(settings.profileFolder, settings.cookiesOf);
    return new BrowserProcess(executable, settings);
  }

  /** Why it has ended before it could be used, in its own words and not those of the script around it. */
  async reasonOfEnd(): Promise<string> {
    await within(this.streamsClosed, REASON_COMES_WITHIN);
    const errors = this.reports.match(/(?<=:(ERROR|FATAL):\S+\] ).*/g);
    return (errors?.join('\n') ?? this.reports).trim().slice(0, LONGEST_REASON);
  }

  /**
   * Opens a window without tabs and address bar, by a second start that hands over to the first.
   * Should that one be gone meanwhile, the second must not live on by itself: it ends with its pipes.
   */
  openApplicationWindow(address: string): void {
    if (this.isClosing) return;
    const second = spawn(
      this.executable,
      [...this.commonArguments(), '--remote-debugging-pipe', `--app=${address}`],
      this.spawnOptions('ignore'),
    );
    this.secondStarts.add(second);
    second.on('error', () => {});
    second.on('exit', () => this.secondStarts.delete(second));
    for (const stream of second.stdio) stream?.on('error', () => {});
  }

  async close(): Promise<void> {
    this.isClosing = true;
    for (const second of this.secondStarts) second.kill('SIGKILL');
    const ended = new Promise<void>((resolve) => {
      if (this.child.exitCode !== null || this.child.signalCode !== null) resolve();
      this.child.once('exit', () => resolve());
    });
    this.connection.browser.post('Browser.close');
    // It writes what its pages have kept only now, and takes its time on a busy machine.
    const timer = setTimeout(() => this.child.kill('SIGKILL'), LONGEST_CLOSE);
    await ended;
    clearTimeout(timer);
  }

  /** In a group of its own: Ctrl+C in a terminal ends the program, which closes its windows in order. */
  private spawnOptions(reports: 'pipe' | 'ignore'): SpawnOptions {
    return {
      stdio: ['ignore', 'ignore', reports, 'pipe', 'pipe'],
      env: this.settings.environment,
      detached: process.platform !== 'win32',
    };
  }

  private startWindow(): string[] {
    const { startPage } = this.settings;
    if (!startPage) return ['--no-startup-window'];
    return [`--app=${startPage}`, '--window-size=200,100', '--window-position=-20000,-20000'];
  }

  private commonArguments(): string[] {
    const { name, profileFolder, headless, debugPort, environment, scaleFactor } = this.settings;
    return [
      `--user-data-dir=${profileFolder}`,
      `--class=${name}`,
      '--no-first-run',
      '--no-default-browser-check',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-default-apps',
      '--disable-pinch',
      '--disable-domain-reliability',
      '--disable-sync',
      '--disable-breakpad',
      '--disable-client-side-phishing-detection',
      '--disable-search-engine-choice-screen',
      '--disable-extensions',
      '--disable-popup-blocking',
      '--disable-backgrounding-occluded-windows',
      '--disable-renderer-backgrounding',
      '--disable-background-timer-throttling',
      `--disable-features=${unwantedFeatures.join(',')}`,
      // The network in the browser's own process: one less, and 15 MB.
      '--enable-features=NetworkServiceInProcess2',
      // Services that no switch turns off.
      `--gaia-url=${NOWHERE}`,
      `--gcm-checkin-url=${NOWHERE}`,
      `--component-updater=url-source=${NOWHERE}`,
      ...(scaleFactor ? [`--force-device-scale-factor=${scaleFactor}`] : []),
      `--proxy-server=${this.settings.proxyAddress}`,
      // It may lead to a loopback address, to which the proxy forwards nothing.
      `--proxy-bypass-list=${hostname()}`,
      `--host-resolver-rules=${hostRules(this.settings)}`,
      // These pages come from the disk, whatever their scheme says.
      `--unsafely-treat-insecure-origin-as-secure=${this.settings.servedOrigin}`,
      '--metrics-recording-only',
      '--no-pings',
      '--password-store=basic',
      ...(headless ? ['--headless=new'] : []),
      // By itself it looks for X wherever the session doesn't say what it is.
      ...(headless ? [] : windowSystem(environment)),
      ...(process.platform === 'win32' ? ['--use-angle=gl-egl'] : []),
      ...(debugPort === undefined ? [] : [`--remote-debugging-port=${debugPort}`]),
      // Or the browser lays a bar over the window that warns of these very switches.
      '--test-type',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ];
  }
}

function windowSystem({ DISPLAY, WAYLAND_DISPLAY }: NodeJS.ProcessEnv): string[] {
  if (DISPLAY) return ['--ozone-platform=x11'];
  return WAYLAND_DISPLAY ? ['--ozone-platform=wayland'] : [];
}

/**
 * The browser's preferences: windows with the system's own frame, no offers to keep passwords or to
 * translate. Only what it shows by itself may be opened, so no page or frame starts another program.
 */
function prepareProfile(folder: string): void {
  const file = join(folder, 'Default', 'Preferences');
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 });
  // The browser notes there what its pages showed, to restore them. A file in its way ends that.
  const sessions = join(folder, 'Default', 'Sessions');
  rmSync(sessions, { recursive: true, force: true });
  writeFileSync(sessions, '');
  const preferences = readPreferences(file);
  const wanted = {
    ...preferences,
    browser: {
      ...preferences.browser,
      custom_chrome_frame: false,
      has_seen_welcome_page: true,
      enable_spellchecking: false,
    },
    // After a crash the browser would keep the cookies that end with it: they prove who is there.
    profile: { ...preferences.profile, exit_type: 'Normal' },
    // The history would keep the titles of windows, which name files.
    history: { saving_disabled: true },
    spellcheck: { dictionaries: [], dictionary: '' },
    // One server's answer that is signed with another's key would pass for a page of that one.
    web_package: { signed_exchange: { enabled: false } },
    safebrowsing: { enabled: false },
    alternate_error_pages: { enabled: false },
    credentials_enable_service: false,
    autofill: { ...preferences.autofill, profile_enabled: false, credit_card_enabled: false },
    translate: { ...preferences.translate, enabled: false },
    policy: { ...preferences.policy, url_blocklist: ['*'], url_allowlist: shownAddresses },
  };
  writeFileSync(file, JSON.stringify(wanted));
}

/** Before the browser reads them: what it is told to forget comes back when it dies soon after. */
function forgetOthersCookies(folder: string, service: string): void {
  const note = join(folder, 'cookiesOf');
  if (existsSync(note) && readFileSync(note, 'utf8') === service) return;
  for (const name of ['Cookies', 'Cookies-journal', 'Network/Cookies', 'Network/Cookies-journal']) {
    rmSync(join(folder, 'Default', name), { force: true });
  }
  writeFileSync(note, service);
}

function readPreferences(file: string): Record<string, object | undefined> {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Record<string, object>;
  } catch {
    return {};
  }
}
