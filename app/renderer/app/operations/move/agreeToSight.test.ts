// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { resultCodes, type TeamDirBasicInfo } from '@protocol';
import { startTestWindow } from '@core/testWindow';
import { FileNode } from '@shared/model/fileNode';
import { teamSpace } from '@shared/spaces';
import { zvConfirm } from '@shared/ui';
import { agreesToSight } from './agreeToSight';

/**
 * The position serves as `uin`, so the first name of each list is the same person to the code
 * under test. That is why 林 in two lists is named once.
 */
const people = (...names: string[]) => names.map((nickname, uin) => ({ uin, nickname }));

// Each row gives the service's answer, one entry for each moved folder, and the description
// expected in the question. Undefined means that no question is asked, while an empty string means
// a question without a description, as for a drop that changes nobody's sight.
it.each<[string, TeamDirBasicInfo[], boolean, string | undefined]>([
  ['changes nothing', [{}], false, undefined],
  [
    'shows the folder to others and hides it from some',
    [{ gaining_sight_list: people('林', '王', '李', '赵'), losing_sight_list: people('陈') }],
    false,
    '林、王、李等4人将能看到，陈将无法看到',
  ],
  [
    'shows some of the folders to others',
    [{ gaining_sight_list: people('林') }, { gaining_sight_list: people('林', '王') }],
    false,
    '林、王将能看到其中一些',
  ],
  ['is a drop of one top folder into another', [{}], true, ''],
])('asks before a move that %s', async (_case, changes, isDropped, desc) => {
  startTestWindow({ 'relq.invoke': async () => ({ dir_basic_info_list: changes }) });
  const root = new FileNode({ dir_key: 'root', dir_name: '' });
  const [target, ...moved] = ['archive', 'plans', 'drafts'].map(
    (name) => new FileNode({ dir_key: name, dir_name: name }),
  );
  const nodes = moved.slice(0, changes.length);
  // Target and moved folders become siblings right below the root, which the row with the drop
  // depends on.
  root.addNodes([target!, ...nodes]);
  const asked: (string | undefined)[] = [];
  vi.spyOn(zvConfirm, 'info').mockImplementation((question) => {
    asked.push(question.desc);
    // Every question is declined at once, so the result is true only where none was asked.
    question.cancel!();
  });
  const passage = { nodes, target: target!, verb: '移动', isDropped };
  expect(await agreesToSight(teamSpace(8), passage)).toBe(desc === undefined);
  expect(asked).toEqual(desc === undefined ? [] : [desc]);
});

// A failed request must count as a no, since the user can't be told what the move would change.
it('moves nothing when nobody can say who would see it', async () => {
  const refusal = { ret: resultCodes.folderIntoItself };
  startTestWindow({ 'relq.invoke': () => Promise.reject(refusal) });
  const [target, moved] = ['inner', 'outer'].map((dir_key) => new FileNode({ dir_key }));
  const passage = { nodes: [moved!], target: target!, verb: '移动' };
  expect(await agreesToSight(teamSpace(8), passage)).toBe(false);
});

it.each([
  ['a file', { file_id: 'f' }, 20, '不能将文件移动到团队根目录下'],
  ['a folder of a manager', { dir_key: 'd' }, 20, undefined],
  [
    'a folder of a member',
    { dir_key: 'd' },
    40,
    '只有管理员能将文件夹移动到团队根目录下，请联系“林”',
  ],
])('says whether %s may go to the top of the team', (_case, item, auth_level, objection) => {
  const zyvo_team_dir_info = { auth_level };
  const root = new FileNode({ dir_key: 'root', dir_name: '', zyvo_team_dir_info });
  // The item's id makes it a file or a folder, and it carries the same level as the root. The
  // objection also has to name 林, whom the space was given.
  const moved = new FileNode({ ...item, zyvo_team_dir_info });
  expect(teamSpace(8, '林').objectionTo!(root, '移动到', [moved])).toBe(objection);
});
