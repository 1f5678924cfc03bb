// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { TeamNode } from '@features/team';
import { teamSpace } from '@shared/spaces';
import { zvConfirm, type OpenDialog } from '@shared/ui';
import { closeWithSpace } from './closeWithSpace';

it('takes questions about a team along when the user is put out of it, but not those about another', () => {
  // Team 9 has to be current before the dialogs open, because whether one listens for `team:lost`
  // is decided when it is shown.
  Object.assign(store.state, { team: { curTeamNode: new TeamNode({ team_uin: 9 }) } });
  const answered = vi.fn();
  for (const uin of [8, 9]) {
    const shown = (dialog: OpenDialog<unknown>) => closeWithSpace(teamSpace(uin), dialog);
    zvConfirm.info({ title: '删除文件', msg: `files of ${uin}`, ok: answered, shown });
  }
  // The event names no team; the dialog about team 8 stays because it never subscribed.
  emitter.emit('team:lost');
  const left = [...document.querySelectorAll('[role=dialog]')].map(
    ({ textContent }) => textContent,
  );
  expect(left).toEqual([expect.stringContaining('files of 8')]);
  // Being closed this way must not count as consent to the deletion.
  expect(answered).not.toHaveBeenCalled();
});
