// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { choicesUnderWay } from '@shared/requests/choose';
import type { ShareSettings } from '@shared/requests/shareService';
import { zvToast } from '@shared/ui';
import { useTeamShareSettings } from './teamShareSettings';

let sent: Partial<ShareSettings>[];
let said: unknown[];
/**
 * Each request waits here until the test settles it, oldest first, so a test can look at the state
 * while a change is still under way.
 */
let answers: ((answer: object) => void)[];
const refused = vi.fn();
/**
 * Both values pass the checks made before sending, so it is the service that refuses them.
 */
const BARRED = { password: 'barred', limitVisitCount: 404 };

beforeEach(() => {
  [sent, said, answers] = [[], [], []];
  // Both kinds of toast go into one list, which also shows the order in which they came.
  for (const kind of ['ok', 'error'] as const) {
    vi.spyOn(zvToast, kind).mockImplementation((text) => void said.push(text));
  }
});
afterEach(() => vi.restoreAllMocks());

function open(known = {}) {
  const modifyShare = ({ shareAuthInfo }: { shareAuthInfo: Partial<ShareSettings> }) => {
    sent.push(shareAuthInfo);
    // Decided when the request is made; whatever answer the test gives later, a barred one is
    // rejected.
    const isBarred =
      shareAuthInfo.password === BARRED.password ||
      shareAuthInfo.limitVisitCount === BARRED.limitVisitCount;
    return new Promise<object>((resolve, reject) =>
      answers.push((answer) => (isBarred ? reject({ msg: 'refused' }) : resolve(answer))),
    );
  };
  const info = { share_key: 'key', zyvo_share_auth_info: known };
  return useTeamShareSettings({ modifyShare } as never, info, { modified: () => {}, refused });
}

/**
 * The first flush lets a change that waits in line make its request, as there would be nothing to
 * shift otherwise. The second lets `modify` store the answer and tell of it.
 */
async function answerNext(answer = {}): Promise<void> {
  await flushPromises();
  answers.shift()!(answer);
  await flushPromises();
}

it('passes on the password that was accepted last, whatever is typed or under way', async () => {
  const { settings, acceptedPassword, enablePassword, modifyTeamShare } = open();
  enablePassword(true);
  const drawn = settings.sharePwd;
  modifyTeamShare();
  expect(acceptedPassword.value).toBe('');
  await answerNext();
  expect(acceptedPassword.value).toBe(drawn);

  settings.sharePwd = 'abc';
  modifyTeamShare();
  settings.sharePwd = BARRED.password;
  modifyTeamShare();
  // This third change waits behind the refused one. `modify` then throws before its `try`, so it
  // sends nothing and tells nothing: two requests, one refusal, three toasts.
  enablePassword(false);
  modifyTeamShare();
  await answerNext();
  expect(acceptedPassword.value).toBe(drawn);
  expect(said).toEqual(['修改成功', '密码长度必须为6位', 'refused']);
  expect([sent.length, refused.mock.calls.length]).toEqual([2, 1]);
});

it('has a link copied only with the password that holds, however soon after its change', async () => {
  const { settings, acceptedPassword, enablePassword, modifyTeamShare, settle } = open();
  enablePassword(true);
  modifyTeamShare();
  // Asked while the request is under way. `expected()` already gives the drawn password, so
  // `settle` sends no second request and only waits for the first.
  const copied = settle().then((holds) => holds && acceptedPassword.value);
  await answerNext();
  await expect(copied).resolves.toBe(settings.sharePwd);
  settings.sharePwd = 'abc';
  await expect(settle()).resolves.toBe(false);
});

it('has no link copied without a limit that was refused, and nobody quit unasked', async () => {
  const { settings, modifyTeamShare, settle } = open();
  settings.limitEnable = true;
  settings.limitVisitCount = '0';
  await expect(settle()).resolves.toBe(false);
  settings.limitVisitCount = String(BARRED.limitVisitCount);
  modifyTeamShare();
  // Both are asked before the answer comes, so each has to wait for the refusal and answer false.
  // `settle` itself sends only a differing password, never a limit.
  const isSettled = settle();
  const isSaved = choicesUnderWay.save();
  await answerNext();
  await expect(Promise.all([isSettled, isSaved])).resolves.toEqual([false, false]);
});

// The pattern wants a first digit from 1 to 9 and then digits only, so "07" fails although it is
// the number 7.
it.each(['0', '07', '1.5', ''])('refuses "%s" as the most visitors', (limitVisitCount) => {
  const { settings, modifyTeamShare } = open();
  Object.assign(settings, { limitEnable: true, limitVisitCount });
  modifyTeamShare();
  expect([sent, said]).toEqual([[], ['访问人数必须为大于1的数字']]);
});

it('sends only what the user has changed, for another machine may have changed the rest', async () => {
  // The expiry survives the way through the field: 2e9 seconds become a `Date` of 2e12
  // milliseconds and 2e9 again, so it doesn't count as changed. The second request leaves out the
  // limit, as `saved` has held 0 since the first answer.
  const known = { auth_level: 20, pass_word: 'k7x2mq', limit_visit_count: 5, expired_time: 2e9 };
  const { settings, modifyTeamShare } = open(known);
  settings.limitEnable = false;
  modifyTeamShare();
  await answerNext();
  settings.expiredEnable = false;
  modifyTeamShare();
  await answerNext();
  expect(sent).toEqual([{ limitVisitCount: 0 }, { expiredTime: 0 }]);
});

it('shows a password that another machine has set, so that the user can take it away', async () => {
  const { settings, enablePassword, modifyTeamShare } = open();
  // With no limit known the field starts at "1", which is why 1 is sent.
  settings.limitEnable = true;
  modifyTeamShare();
  // The password field is still as it was when the change was sent, so the password in the answer
  // may replace it. `saved` takes it over too; otherwise switching it off would be no change and
  // nothing would be sent.
  await answerNext({ zyvo_share_auth_info: { pass_word: 'k7x2mq' } });
  expect(settings).toMatchObject({ pwdEnable: true, sharePwd: 'k7x2mq' });
  enablePassword(false);
  modifyTeamShare();
  await answerNext();
  expect(sent).toEqual([{ limitVisitCount: 1 }, { password: '' }]);
});

it.each([
  [{ sharePwd: 'k7' }, '密码长度必须为6位'],
  [{ limitVisitCount: '0' }, '访问人数必须为大于1的数字'],
])('tells what is wrong with %j before the dialog closes', (typed, mistake) => {
  const { settings, mayClose } = open({ pass_word: 'k7x2mq', limit_visit_count: 5 });
  Object.assign(settings, typed);
  expect([mayClose(), said]).toEqual([false, [mistake]]);
  expect(settings).toMatchObject({ sharePwd: 'k7x2mq', limitVisitCount: '5' });
  // The first call has put the fields back to what holds, so a second try finds nothing wrong.
  expect(mayClose()).toBe(true);
});

it('undoes no change that is on its way when a field shows again what holds', async () => {
  const { settings, modifyTeamShare, mayClose } = open({ pass_word: 'k7x2mq' });
  settings.authLevel = 50;
  modifyTeamShare();
  settings.sharePwd = 'k7';
  // The fields go back to the change under way, not to `saved`, which still has the old level at
  // this point.
  expect(mayClose()).toBe(false);
  expect(settings).toMatchObject({ authLevel: 50, sharePwd: 'k7x2mq' });
  await answerNext({ zyvo_share_auth_info: { pass_word: 'other1' } });
  // No change is under way any more, so this time the fields come from `saved`, with the password
  // that the answer brought.
  settings.sharePwd = 'k7';
  mayClose();
  expect(settings).toMatchObject({ authLevel: 50, sharePwd: 'other1' });
});
