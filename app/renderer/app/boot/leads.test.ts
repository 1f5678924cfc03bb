// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { placeIn, startTestWindow } from '@core/testWindow';
import { provideDialogs } from '@core/user/windowDialogs';
import { teamModule, TeamNode } from '@features/team';
import { navModule } from '@frame/navModule';
import { createDocument } from '@operations/createDocument';
import { resultCodes, resultText, wayOn } from '@protocol/resultCodes';
import { pause } from '@shared/base/pause';
import { leadOf, provideLeads, tellFailure, zvToast, type ToastOptions } from '@shared/ui';
import { leads } from './leads';

/**
 * Holds what the error toast was given, in order: a plain string, or an options object when the
 * message carries a button.
 */
const told: (string | ToastOptions | undefined)[] = [];
/**
 * Gathers opened addresses, success texts and marks left by the dialogs in one list, so a test can
 * look for an outcome without knowing which of them brings it.
 */
const opened: string[] = [];
/**
 * The faked service reads this when it is asked, not when the window is set up, so a test can
 * still change it after beforeEach has run.
 */
let status = 0;

beforeEach(() => {
  told.length = opened.length = 0;
  startTestWindow({
    loginInfo: { uin: '1' },
    'relq.invoke': async () => ({ uin: 1, space_clean_info: { user_status: status } }),
  });
  // The store outlives each test, so the modules are registered once and their state carries over.
  // Tests that change the teams put them back themselves.
  if (!store.hasModule('nav')) store.registerModule('nav', navModule);
  if (!store.hasModule('team')) store.registerModule('team', teamModule);
  // A view that is already shown gets no lead. After the noSafebox case has gone to the safebox,
  // safeTokenEnded would find no button there without this step back to the drive.
  store.commit('nav/setCurModAlias', 'disk');
  store.commit('control/switchDiskMode', 'person');
  vi.spyOn(zvToast, 'error').mockImplementation((toast) => void told.push(toast));
  vi.spyOn(window, 'open').mockImplementation((url) => (opened.push(String(url)), null));
  provideDialogs({
    toast: { ok: (text) => opened.push(text), error: () => {} },
    frozenDialog: () => opened.push('frozen'),
    cleanNotice: ({ isFromActionForbidden }) => opened.push(`forbidden: ${isFromActionForbidden}`),
  });
  provideLeads(leads);
});

/**
 * Each row holds the message, the label of its button and a part of where the click ends. The
 * last-but-one test also uses the keys as the list of refusals that have a way on.
 */
const ways = {
  noSpaceLeft: ['空间不足', '清理回收站', 'recycle'],
  noSafebox: ['尚未开通保险箱', '打开保险箱', 'safebox'],
  safeTokenEnded: ['内容在保险箱中，请先输入保险箱密码', '打开保险箱', 'safebox'],
  wrongSafeboxPassword: ['保险箱密码已变更，请重新验证', '打开保险箱', 'safebox'],
  contentBlocked: ['该文件因违规无法使用', '申诉', '/appeal'],
  sharingDisabled: ['该账号的分享功能已被停用', '申诉', '/appeal'],
} as const;

it.each(Object.entries(ways))('leads on from %s', (name, [text, action, place]) => {
  const ret = resultCodes[name as keyof typeof ways];
  tellFailure({ ret, msg: resultText(ret) });
  const [toast] = told as ToastOptions[];
  expect(toast).toMatchObject({ message: text, actionText: action });
  toast!.actionClick!();
  // A lead ends either in a view of this window, such as recycle, or at an opened address, such as
  // /appeal. Joining both lets one check serve all rows.
  expect([store.state.nav.curModAlias, ...opened].join(' ')).toContain(place);
});

it('leads on where the window knows by itself that a document has no room', () => {
  createDocument('mdoc', placeIn());
  // The text is the window's own and differs from the one for noSpaceLeft, but the button is the
  // same.
  expect(told).toMatchObject([{ message: '存储空间已满', actionText: '清理回收站' }]);
});

it('ends its message once the user has got there by another way', async () => {
  tellFailure({ ret: resultCodes.safeTokenEnded, msg: '' });
  const [toast] = told as ToastOptions[];
  const end = vi.fn();
  void toast!.until!.then(end);
  // Arriving in another view must not end the message, since the lead listens for the event of its
  // own view alone.
  emitter.emit('module:recycle:active');
  await pause(0);
  expect(end).not.toHaveBeenCalled();
  emitter.emit('module:safebox:active');
  await pause(0);
  expect(end).toHaveBeenCalled();
});

it("ends the message of a full team in that team's bin alone", () => {
  const [full, other] = [{}, {}] as TeamNode[];
  store.commit('control/switchDiskMode', 'team');
  const tell = vi.fn();
  // Makes the lead while the full team is current, then changes the team before the bin opens. The
  // lead has to remember its team by identity, which is why two empty objects are enough here.
  const arriveIn = (team: TeamNode) => {
    store.state.team.curTeamNode = full!;
    leadOf({ ret: resultCodes.teamSpaceFull })!.onArrival!(tell);
    store.state.team.curTeamNode = team;
    emitter.emit('module:teamRecycle:active');
  };
  arriveIn(other!);
  expect(tell).not.toHaveBeenCalled();
  arriveIn(full!);
  expect(tell).toHaveBeenCalledOnce();
  store.state.team.curTeamNode = undefined;
});

it('leads to the bin of the team that has refused a transfer, whatever is shown', () => {
  const [, full] = (store.state.team.teamList = [7, 8].map(
    (uin) => new TeamNode({ team_uin: uin }),
  ));
  const dispatch = vi.spyOn(store, 'dispatch').mockResolvedValue(undefined);
  // The drive is in personal mode and no team is current, so the lead can come only from finding
  // team 8 in the list.
  leadOf({ ret: resultCodes.teamSpaceFull }, 8)!.go();
  expect(dispatch).toHaveBeenCalledWith('team/switchTeam', full);
  expect(store.state.nav.curModAlias).toBe('teamRecycle');
  dispatch.mockRestore();
  store.state.team.teamList = [];
});

it("leads to a full team's bin only from the team, and from there to no other", () => {
  const { noSpaceLeft, teamSpaceFull } = resultCodes;
  const led = (mode: 'person' | 'team') => {
    store.commit('control/switchDiskMode', mode);
    return [noSpaceLeft, teamSpaceFull].map((ret) => Boolean(leadOf({ ret })));
  };
  // Without a team number the lead falls back on the current team, so it depends on the mode: the
  // personal bin in personal mode, the team's bin in team mode.
  expect([led('person'), led('team')]).toEqual([
    [true, false],
    [false, true],
  ]);
});

it('knows a way on from each refusal that has one, and only says the others', () => {
  // Splits all result codes by whether they have a way on. A code that gains one fails here until
  // it is listed.
  const [led, others] = [true, false].map((isLed) =>
    Object.entries(resultCodes).filter(([, code]) => Boolean(wayOn(code)) === isLed),
  );
  expect(led!.map(([name]) => name).sort()).toEqual(
    [...Object.keys(ways), 'accountRestricted', 'teamSpaceFull'].sort(),
  );
  for (const [, ret] of others!) tellFailure({ ret, msg: resultText(ret) });
  expect(told).toEqual(others!.map(([, code]) => resultText(code)));
});

it.each([
  [2, 'frozen'],
  [1, 'forbidden: true'],
  [0, '账号已恢复正常, and the views come back'],
])('shows the notice of an account whose state has become %i', async (now, notice) => {
  status = now;
  const comeBack = () => opened.push('and the views come back');
  window.addEventListener('online', comeBack, { once: true });
  tellFailure({ ret: resultCodes.accountRestricted, msg: 'restricted' });
  // The notice waits for who writes.
  expect(told).toEqual(['restricted']);
  await vi.waitFor(() => expect(opened.join(', ')).toBe(notice));
  // The listener removes itself only if the event came, which happens for state 0 alone. Left in
  // place, it would write into the list of a later case.
  window.removeEventListener('online', comeBack);
});
