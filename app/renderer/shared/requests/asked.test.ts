// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { fakeBridge } from '@bridge/fake';
import { failureText } from '../base/failureText';
import { inSameEvent, isInUserEvent, showUntil } from '../gestures';
import { showWhile, zvProgress } from '../ui';
import { asked, asWish, changesInTurn, showAsked, unasked } from './asked';
import { BaseService } from './baseService';
import { choicesUnderWay, choose } from './choose';

/** The service answers after so many seconds. */
const SLOWNESS = 2000;
const service = new BaseService({});
/**
 * What has reached the bridge, in order. Requests with a `pwd_md5` are listed by that value, the
 * others by name.
 */
let sent: string[];

beforeEach(() => {
  vi.useFakeTimers();
  sent = [];
  // Notes the request at once but settles it only after `SLOWNESS`, so a test can act while it is
  // under way. The name `barred` is refused, with itself as the message.
  const answer = (name: string) =>
    new Promise<object>((resolve, reject) => {
      sent.push(name);
      setTimeout(() => (name === 'barred' ? reject({ msg: name }) : resolve({})), SLOWNESS);
    });
  const main = fakeBridge({
    'relq.invoke': ({ name, data }: { name: string; data: { pwd_md5?: string } }) =>
      answer(data.pwd_md5 ?? name),
    'sdk.disk.copyDirFile': () => answer('copy'),
    'sdk.disk.deleteDirFile': () => answer('delete'),
    'sdk.team.addTeamGroupMember': () => answer('add'),
    'sdk.team.deleteTeamGroupMember': () => answer('remove'),
  });
  Object.assign(window, main.globals);
  // Joins the requests to the progress line, with the time of the wish, so that a follow-up
  // request isn't counted as a new wait.
  showAsked((request, since) => void showWhile(request, undefined, since));
});
afterEach(() => void vi.useRealTimers());

/**
 * The button is in the document, so its event also passes the window. `click()` runs the listeners
 * before it returns, so the work has begun by then.
 */
function click(work: () => unknown): void {
  const button = document.body.appendChild(document.createElement('button'));
  button.addEventListener('click', () => void work());
  button.click();
  button.remove();
}

/** In which of the seconds from now on the line was shown, looked at in the middle of each. */
async function shownIn(seconds: number): Promise<number[]> {
  const shown: number[] = [];
  await vi.advanceTimersByTimeAsync(500);
  for (let second = 0; second < seconds; second += 1) {
    if (zvProgress.isProgressing()) shown.push(second);
    await vi.advanceTimersByTimeAsync(1000);
  }
  return shown;
}

const remove = () => service.disk().deleteDirFile([], []);
/**
 * Gives up at 1.7 s, after the look at 1.5 s and before the answer at 2 s, so the second removal
 * is no longer shown.
 */
const giveUpSoon = () => {
  const escape = new AbortController();
  showUntil(escape.signal);
  setTimeout(() => escape.abort(), 1700);
};
const read = () => service.send('ZyvoShareList');

it.each([
  ['what a click asks for', () => click(remove), [1]],
  ['what its answer leads to', () => click(() => remove().then(remove)), [1, 2, 3]],
  ['what a link from outside leads to', () => void asWish(() => remove().then(remove)), [1, 2, 3]],
  ['no more of what is given up', () => click(() => (giveUpSoon(), remove().then(remove))), [1]],
  ['a change after any other wait', () => void Promise.resolve().then(remove), [1]],
  ['nothing that is read in the background', () => void read().then(read), []],
  ['nothing that a view shows by itself', () => click(() => unasked(remove)), []],
  [
    'nothing that a click only comes across',
    () => click(() => service.send('DiskUserConfigGet')),
    [],
  ],
])('shows %s', async (_case, act, seconds) => {
  act();
  expect(await shownIn(5)).toEqual(seconds);
});

it('sends a change once for two clicks, of which one goes on, and a copy twice', async () => {
  const done = vi.fn();
  const told: string[] = [];
  // The second click comes at 0.6 s, while the first request still runs; the 5 s after it let
  // everything settle before the next round.
  const twice = async (ask: () => Promise<unknown>) => {
    const act = () => ask().then(done, (failure) => told.push(failureText(failure)));
    click(act);
    await vi.advanceTimersByTimeAsync(600);
    click(act);
    await vi.advanceTimersByTimeAsync(5000);
  };
  await twice(remove);
  // Both clicks share one request. The first asker fails with `askedAgain`, whose text is empty,
  // and only the second goes on.
  expect([sent, told, done.mock.calls.length]).toEqual([['delete'], [''], 1]);
  await twice(remove);
  // The earlier removal has been answered, so the same one may be sent again.
  expect(sent).toEqual(['delete', 'delete']);
  await twice(() => service.disk().copyDirFile([], [], 'a', 'b'));
  // Each copy is a request of its own, so both clicks go on: two more calls of `done`, four in
  // all.
  expect([sent.slice(2), done.mock.calls.length]).toEqual([['copy', 'copy'], 4]);
});

const member = { member_group_id: 5, member_uin_list: [1] };
/**
 * Its data names no thing by an id, so the two values are tied together by the command's name.
 */
const mark = (view_watermark_flag: boolean) =>
  service.send('ZyvoTeamModifyTeam', { view_watermark_flag });
/**
 * Both covers carry `group_id` 7, which makes them changes of the same thing though the files
 * differ.
 */
const cover = (file_id: string) => service.send('LibSetGroupCover', { group_id: 7, file_id });

it.each([
  ['another value', () => cover('a'), () => cover('b')],
  ['another value of what is there once', () => mark(true), () => mark(false)],
  [
    'the opposite call',
    () => service.team().addTeamGroupMember(member),
    () => service.team().deleteTeamGroupMember(member),
  ],
  [
    'the opposite command',
    () => service.send('ZyvoSharePwdCreate', { share_key: 'k', share_pwd: 'abc123' }),
    () => service.send('ZyvoSharePwdDelete', { share_key: 'k' }),
  ],
])(
  'sends three quick clicks one after the other when %s came between',
  async (_case, act, undo) => {
    // The third click repeats the first, but the opposite lies between, so it may not share the
    // first answer and has to be sent again.
    for (const change of [act, undo, act]) click(() => change().catch(() => {}));
    for (const count of [1, 2, 3]) {
      // One request goes out per round of 2 s. The last of them still counts as in turn until it
      // is answered.
      expect([sent.length, changesInTurn.isThere()]).toEqual([count, true]);
      await vi.advanceTimersByTimeAsync(SLOWNESS);
    }
    expect([sent[2], changesInTurn.isThere()]).toEqual([sent[0], false]);
  },
);

// Notice 2 doesn't wait for notice 1, and the repeated 1 shares the request under way: two sent.
// Groups being added are told apart by the whole request, which gives two more. After the answers
// there are still four, so none was waiting.
it('holds up no change by those of other things, nor what is made anew', async () => {
  const agree = (notice_id: number) =>
    service.send('ZyvoProcessNoticeItem', { notice_id, read_flag: 3 });
  const add = (group_name: string) => service.send('NoteGroupAdd', { group_name });
  for (const notice of [1, 2, 1]) click(() => agree(notice).catch(() => {}));
  for (const name of ['a', 'b', 'a']) click(() => add(name).catch(() => {}));
  expect(sent).toHaveLength(4);
  await vi.advanceTimersByTimeAsync(SLOWNESS);
  expect(sent).toHaveLength(4);
});

// Each row holds the wishes, the requests sent, the value left on view and what is told at the
// end. All wishes come 100 ms apart, before the first answer: of b, c, d the first is sent at
// once, c is overtaken while waiting, and d follows.
it.each([
  ['the last of many', ['b', 'c', 'd'], ['b', 'd'], 'd', ['d']],
  ['nothing when it is as before', ['b', 'c', 'b'], ['b'], 'b', ['b']],
  ['what was before when that is refused', ['b', 'barred'], ['b', 'barred'], 'b', ['barred']],
  ['the next one when one is refused', ['barred', 'b'], ['barred', 'b'], 'b', ['b']],
  [
    'what was before when a failed one may have changed it',
    ['barred', 'a'],
    ['barred', 'a'],
    'a',
    ['a'],
  ],
])('shows each choice at once, and sends %s', async (_case, wishes, requests, left, told) => {
  let shown = 'a';
  const said: string[] = [];
  for (const to of wishes) {
    choose({
      ...{ of: 'it', from: shown, to },
      show: (value) => (shown = value),
      // The value travels as `pwd_md5`, so `sent` lists the choices themselves.
      send: (pwd_md5) => service.send('PwdAdd', { pwd_md5 }),
    }).then(
      () => said.push(to),
      (failure) => failureText(failure) && said.push(failureText(failure)),
    );
    // Checked before any time passes, so the value can't have come from an answer.
    expect(shown).toBe(to);
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(choicesUnderWay.isThere()).toBe(true);
  // Begun while choices are still open, and awaited after they settle. It yields false when the
  // last choice was refused, but true when a later one made up for a refusal.
  const saving = choicesUnderWay.save();
  await vi.advanceTimersByTimeAsync(10_000);
  expect([sent, shown, said]).toEqual([requests, left, told]);
  expect([await saving, choicesUnderWay.isThere()]).toEqual([!told.includes('barred'), false]);
});

it('sends a choice of several settings once, though it is made twice', async () => {
  const send = vi.fn(async () => {});
  // Each call makes new objects, so the two choices are alike in content only and can't be matched
  // by identity.
  const choice = () => ({ of: 'it', from: {}, to: { needsLeave: true }, show: () => {}, send });
  // The first asker is overtaken by the second and fails with an empty text, which leaves nothing
  // to tell the user.
  const first = choose(choice()).catch(failureText);
  await choose(choice());
  expect(await first).toBe('');
  expect(send).toHaveBeenCalledOnce();
});

// The second click falls at 80 ms and the code arrives at 90 ms. `inSameEvent` ties what follows
// to the first click, so the request is still shown.
it('shows what a click asks for also when its code comes after the second half of a double click', async () => {
  const code = new Promise<void>((resolve) => setTimeout(resolve, 90));
  click(async () => {
    await inSameEvent(code);
    await service.send('DiskFileDocDownloadAbs');
  });
  await vi.advanceTimersByTimeAsync(80);
  click(() => {});
  expect(await shownIn(3)).toEqual([1]);
});

// The request starts outside any click, and its answer arrives right after one. It must not take
// that click for its own cause.
it('lets no notice count as asked for that comes while something is clicked', async () => {
  let arrive = () => {};
  const notice = asked('ZyvoActGetNotion', {}, () => new Promise<void>((done) => (arrive = done)));
  const isExpected = notice.then(isInUserEvent);
  click(() => {});
  arrive();
  expect(await isExpected).toBe(false);
});
