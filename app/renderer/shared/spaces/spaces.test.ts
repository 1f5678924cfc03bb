// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { fakeBridge } from '@bridge/fake';
import { FileNode } from '../model/fileNode';
import { driveSpace, groupSpace, registerSpace, safeboxSpace, spaceOf, type Space } from './index';

/**
 * Its id is `f` and its parent folder `p`; it has no folder above that.
 */
const file = new FileNode({ file_id: 'f', filename: 'a.txt', pdir_key: 'p' });

/**
 * Answers the commands in place of the bridge and keeps them in order. `push` returns the new
 * length, so `answer` gets 1 for the first command, 2 for the second.
 */
function recordCommands(answer: (count: number) => object) {
  const sent: { name: string; data: Record<string, unknown> }[] = [];
  window.ZyvoJSBridge = fakeBridge({
    'relq.invoke': (command: (typeof sent)[number]) => Promise.resolve(answer(sent.push(command))),
  }).bridge;
  return sent;
}

// The rename goes out with `token 0` and brings `token 1`, which the removal then carries. The
// removal's result also shows that the wrapping around `safe_rsp` is gone.
it('sends each request of the safebox with the token of the answer before', async () => {
  const results = { file_list: [{ file_id: 'f', retcode: 0 }] };
  const sent = recordCommands((count) => ({ safe_token: `token ${count}`, safe_rsp: results }));
  let token = 'token 0';
  const space = safeboxSpace({ get: () => token, renew: (fresh) => (token = fresh) });
  await space.rename(file, 'a.txt', 'b.txt');
  expect(await space.remove([file])).toEqual(results);
  expect(sent.map(({ data }) => data.safe_token)).toEqual(['token 0', 'token 1']);
});

it('keeps an operation in the group where it began', async () => {
  const sent = recordCommands(() => ({}));
  const ownerOf = (key: string) => ({ share_root_dir_uin: 7, share_root_dir_key: key });
  let open = 'first';
  registerSpace('sharedir', () => groupSpace(ownerOf(open)));
  const space = spaceOf('sharedir');
  // `ownerOf(open)` was worked out inside `spaceOf`, so this change reaches later spaces but not
  // the one in hand.
  open = 'second';
  await space.remove([file]);
  expect(sent[0]?.data.owner).toEqual(ownerOf('first'));
  // Nobody has registered this alias, so the drive answers for it.
  expect(spaceOf('audio')).toBe(driveSpace);
});

// The drive's call gets the request itself, the group's gets a command with the request in `data`;
// `optionOf` evens that out.
it.each<[string, Space, string, (request: never) => unknown]>([
  [
    'drive',
    driveSpace,
    'sdk.disk.createDirReqRsp',
    (request: { file_exist_option: number }) => request.file_exist_option,
  ],
  [
    'group',
    groupSpace({ share_root_dir_uin: 7, share_root_dir_key: 'g' }),
    'relq.invoke',
    ({ data }: { data: { file_exist_option: number } }) => data.file_exist_option,
  ],
])('hands out no older folder of a %s as a new one', async (_name, space, call, optionOf) => {
  // Holds whether each request asked to merge, which is option 2 in both kinds of request.
  const merged: boolean[] = [];
  window.ZyvoJSBridge = fakeBridge({
    [call]: (request: never) => Promise.resolve(merged.push(optionOf(request) === 2)),
  }).bridge;
  await space.createDir({ dirKey: 'd', pdirKey: 'p' }, 'new');
  await space.createDir({ dirKey: 'd', pdirKey: 'p' }, 'new', 'merge');
  expect(merged).toEqual([false, true]);
});
