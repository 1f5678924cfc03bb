/*
 * Sends links through a `Client` whose surroundings are variables of the test: the clock, the
 * user's answer, and lists of what was delivered and asked. `beforeEach` resets them and builds a
 * client, `windowIsReady` opens the way to the window, and `open` dispatches one link and returns
 * what arrived. The cases cover throttling, waiting, refused links, links of another account, and
 * links that come with a start of the program.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { logger, relaunchOptions } from '../common';
import type { ApplicationEvents } from '@shell/api';
import { Emitter } from '@shell/emitter';
import { FakeShell } from '../testing/fakeShell';
import { RenderStore } from '../windows';
import {
  Client,
  keepEarlyLinks,
  METHOD_DOWNLOAD,
  METHOD_PLAYVIDEO,
  ProtocolDownloader,
  ProtocolGeneralThrottle,
  ProtocolLoginChecker,
  ProtocolPlayVideoLoginChecker,
  ProtocolShareKeyThrottle,
  ProtocolVideoPlayer,
} from './index';

let store: RenderStore;
let now: number;
let delivered: { type: string; payload: unknown }[];
let questions: string[][];
let answer: 'confirm' | 'cancel' | 'close';
let reports: string[];
let relaunch: ReturnType<typeof vi.fn<() => void>>;
let client: Client;

beforeEach(() => {
  store = new RenderStore();
  now = 1_000_000;
  delivered = [];
  questions = [];
  reports = [];
  answer = 'confirm';
  relaunch = vi.fn<() => void>();
  client = createClient(['node', 'client.js']);
});

function createClient(argv: string[]): Client {
  const { application } = new FakeShell().shell;
  // Reads `now` at each call, so a test that raises it moves the time for throttles that exist
  // already.
  const clock = () => now;
  const send = (_channel: string, request: unknown) => void delivered.push(request as never);
  const parts = {
    store,
    account: () => ({ uin: '10001', uid: '2850000000001' }),
    notice: {
      show: async (...texts: string[]) => {
        questions.push(texts);
        return answer;
      },
    },
  };
  const reporter = { report: (id: string) => void reports.push(id), ulmo: () => {}, release: '' };
  // Each method gets throttles of its own, so a download doesn't hold up a video. `argv` is laid
  // over an object that inherits from the fake application.
  const created = new Client(
    'zyvo',
    {
      [METHOD_DOWNLOAD]: [
        new ProtocolLoginChecker(parts),
        new ProtocolGeneralThrottle(2, clock),
        new ProtocolShareKeyThrottle(10, clock),
        new ProtocolDownloader(store, send),
      ],
      [METHOD_PLAYVIDEO]: [
        new ProtocolPlayVideoLoginChecker(parts, reporter),
        new ProtocolGeneralThrottle(2, clock),
        new ProtocolVideoPlayer(store, send),
      ],
    },
    Object.assign(Object.create(application), { argv, setAsDefaultProtocolClient: () => true }),
    'linux',
  );
  void created.registerApp({ relaunch });
  return created;
}

function windowIsReady(): void {
  store.update({ userInfo: { loaded: true } });
  store.update({ manager: { ready: true } });
}

/**
 * Empties `delivered` first, so the result belongs to this link alone; undefined means that
 * nothing arrived. `setImmediate` lets promise callbacks that are still pending run before the
 * look.
 */
async function open(link: string, isRelaunched = false): Promise<unknown> {
  delivered = [];
  await client.dispatch(`zyvo://${link}`, isRelaunched);
  await new Promise(setImmediate);
  return delivered[0]?.payload;
}

describe('links of this account', () => {
  // The limits are 2 and 10 seconds, and the limit itself is still too early: 2000 ms would not
  // do, 2001 does. At 10,000 ms the general throttle has long let go, so it is the repeated key
  // that holds the link back.
  it.each([
    { first: 'download?share_key=a', later: 1000, then: 'download?share_key=b', passes: false },
    { first: 'download?share_key=a', later: 2001, then: 'download?share_key=b', passes: true },
    { first: 'download?share_key=a', later: 10_000, then: 'download?share_key=a', passes: false },
    { first: 'download?share_key=a', later: 10_001, then: 'download?share_key=a', passes: true },
    { first: 'download?share_key=a', later: 0, then: 'playVideo?shareKey=a', passes: true },
  ])('$then $later ms after $first passes: $passes', async ({ first, later, then, passes }) => {
    windowIsReady();
    expect(await open(first)).toBeDefined();
    now += later;
    expect((await open(then)) !== undefined).toBe(passes);
  });

  it('wait for the main window, and arrive in their order', async () => {
    await client.dispatch('zyvo://download?share_key=a');
    // More than the 2 seconds of the general throttle, so that both links may pass.
    now += 3000;
    await client.dispatch('zyvo://download?share_key=b&uin=');
    expect(delivered).toEqual([]);
    windowIsReady();
    await new Promise(setImmediate);
    expect(delivered).toEqual([
      { type: 'EXTERNAL_REQUEST_DOWNLOAD', payload: ['a'] },
      { type: 'EXTERNAL_REQUEST_DOWNLOAD', payload: ['b'] },
    ]);
  });

  it.each([
    'Download?share_key=a',
    'download?share_key=../../etc/passwd',
    'download?share_key=a%27%20OR%201=1',
    'playVideo?shareKey=a&fileId=%3Cscript%3E',
    'playVideo?shareKey=a&uin=1e5',
  ])('%s goes nowhere', async (link) => {
    windowIsReady();
    expect(await open(link)).toBeUndefined();
  });

  it('never write a password down', async () => {
    const lines: string[] = [];
    for (const level of ['info', 'error'] as const) {
      vi.spyOn(logger, level).mockImplementation((...values) => void lines.push(values.join(' ')));
    }
    windowIsReady();
    // That the password arrives whole, apostrophe included, shows that it was there to be logged.
    const payload = await open("playVideo?shareKey=a&sharePwd=it's3cret&pDirKey=b");
    expect(payload).toEqual({ shareKey: 'a', sharePwd: "it's3cret", pDirKey: 'b' });
    vi.restoreAllMocks();
    // Without any lines, the next check would pass for nothing.
    expect(lines.length).toBeGreaterThan(2);
    expect(lines.join()).not.toContain('s3cret');
  });
});

describe('links of another account', () => {
  beforeEach(windowIsReady);

  // The same answer means different things: for a shared video, `confirm` goes on with the present
  // account and `cancel` restarts, while for the other links `confirm` restarts. `close` does
  // neither.
  it.each([
    { link: 'download?uin=2&share_key=a', choice: 'confirm', restarts: true, goesOn: false },
    { link: 'download?uin=2&share_key=a', choice: 'close', restarts: false, goesOn: false },
    { link: 'playVideo?uin=2&fileId=f', choice: 'confirm', restarts: true, goesOn: false },
    { link: 'playVideo?uin=2&fileId=f', choice: 'cancel', restarts: false, goesOn: false },
    { link: 'playVideo?uin=2&shareKey=a', choice: 'confirm', restarts: false, goesOn: true },
    { link: 'playVideo?uin=2&shareKey=a', choice: 'cancel', restarts: true, goesOn: false },
    { link: 'playVideo?uin=2&shareKey=a', choice: 'close', restarts: false, goesOn: false },
  ] as const)('$link, answered with $choice', async ({ link, choice, restarts, goesOn }) => {
    answer = choice;
    expect((await open(link)) !== undefined).toBe(goesOn);
    expect(questions).toHaveLength(1);
    expect(relaunch).toHaveBeenCalledTimes(restarts ? 1 : 0);
    if (restarts) expect(relaunchOptions()).toContain(`--external-link=zyvo://${link}`);
  });

  it('are over when the user stays with their account for unsaved work', async () => {
    await client.registerApp({ mayLeave: async () => false, relaunch });
    // No other test uses this key, so finding it among the options could only come from this link.
    await open('download?uin=2&share_key=givenUp');
    expect(relaunch).not.toHaveBeenCalled();
    expect(relaunchOptions().join()).not.toContain('givenUp');
  });

  it('are asked about once: not again after the restart, nor side by side', async () => {
    await open('download?uin=2&share_key=a', true);
    expect(questions).toHaveLength(0);
    // Both are dispatched before either question is answered, and the second must not bring up
    // another.
    await Promise.all([open('playVideo?uin=2&fileId=a'), open('playVideo?uin=3&fileId=b')]);
    expect(questions).toHaveLength(1);
  });
});

it('takes the link of a further start that came before there was a client', async () => {
  const argv = ['node', 'client.js', 'zyvo://download?share_key=early'];
  const application = new (class extends Emitter<ApplicationEvents> {
    startAgain = () => this.emit('second-instance', argv, '/');
  })();
  // Nothing it returns is handed to the client created below, which still has to find the link.
  // The client of `beforeEach` shares the same store and list, so the single entry expected also
  // rules out a double delivery.
  keepEarlyLinks(application, 'linux');
  application.startAgain();
  createClient(['node', 'client.js']);
  windowIsReady();
  await new Promise(setImmediate);
  expect(delivered).toEqual([{ type: 'EXTERNAL_REQUEST_DOWNLOAD', payload: ['early'] }]);
});

it('takes the link of the command line, that of a restart first', async () => {
  windowIsReady();
  // The link behind `--external-link=` wins although it comes later in the arguments; the other
  // isn't delivered.
  const given = ['zyvo://download?share_key=old', '--external-link=zyvo://download?share_key=new'];
  createClient(['node', 'client.js', ...given]);
  await new Promise(setImmediate);
  // That the store was ready before this client existed isn't enough: the link waits until
  // readiness is announced again.
  expect(delivered).toEqual([]);
  windowIsReady();
  await new Promise(setImmediate);
  expect(delivered.map(({ payload }) => payload)).toEqual([['new']]);
});
