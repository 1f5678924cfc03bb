import { expect, it, onTestFinished } from 'vitest';
import { loadCoreSdk } from '@native/api/core';
import { decodeRequest, encodeAnswer, type CommandName } from '@protocol';
import { DiskInvoker, SDKRequest, TeamInvoker } from './index';
import { parsed } from './testing';

const MUSIC = 3;
const teamSpace = { bussType: 10001, teamUin: 7 };
const firstPage = { start: 0, count: 100, sortField: 2, sortReverse: true };

/** A service that notes the team of every request, and whose libraries hold one file named after it. */
function start() {
  const teams: number[] = [];
  const send = (name: CommandName, body: Uint8Array) => {
    const team = decodeRequest(name, body).head.zyvo_team_info?.team_uin ?? 0;
    teams.push(team);
    const FileItem_items = [{ file_id: `${team}`, filename: `of ${team}` }];
    return Promise.resolve(encodeAnswer(name, { FileItem_items }));
  };
  const core = new (loadCoreSdk().ZyvoSDKV8)();
  core.registerContext({ relq: { send } });
  onTestFinished(() => core.destroy());
  const request = new SDKRequest(core, '');
  const disk = new DiskInvoker(request, { set: () => Promise.resolve() });
  return { teams, disk, team: new TeamInvoker(request) };
}

it('a check that waits in the queue goes out for its own space, whatever team is set meanwhile', async () => {
  const { teams, disk, team } = start();
  const checks = [disk, disk.inSpace(teamSpace), disk].map((each) => each.checkUploadFile({}));
  team.setBuzzType(10001);
  await team.setTeamUin(8);
  await Promise.all(checks);
  await team.fetchTeamData({});
  await team.inSpace(teamSpace).fetchTeamData({});
  expect(teams).toEqual([0, 7, 0, 8, 7]);
});

it('a space is never shown what the local database keeps of another', async () => {
  const { disk } = start();
  const shown = (invoker: DiskInvoker) =>
    new Promise<Set<string | undefined>>((resolve, reject) => {
      const names = new Set<string | undefined>();
      invoker.fetchLibFileList(MUSIC, 0, {}, firstPage).then((answer) => {
        const page = parsed(answer);
        names.add(page.FileItem_items[0].filename);
        if (!page.notComplete) resolve(names);
      }, reject);
    });
  expect(await shown(disk)).toEqual(new Set(['of 0']));
  expect(await shown(disk.inSpace(teamSpace))).toEqual(new Set(['of 7']));
  expect(await shown(disk)).toEqual(new Set(['of 0']));
});
