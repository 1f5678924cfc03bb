// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { fakeBridge } from '@bridge/fake';
import { serviceAddress } from '../base/serviceAddress';
import { FileNode } from '../model/fileNode';
import { groupSpace, safeboxSpace } from '../spaces';
import { downloadUrlService } from './downloadUrlService';

const file = (id: string, folder: string, filename = 'report.docx') =>
  new FileNode({ file_id: id, pdir_key: folder, filename });
const keys = { file_id: 'f', pdir_key: 'A' };
const owner = { share_root_dir_uin: 7, share_root_dir_key: 'g' };
const extReqHead = { zyvo_team_info: { team_uin: 9 } };

/**
 * Installs a bridge that gives every command the same answer. The returned array fills as commands
 * go out, so a test reads it after its requests.
 */
function answerWith(answer: object): object[] {
  const sent: object[] = [];
  window.ZyvoJSBridge = fakeBridge({
    'relq.invoke': (command: object) => (sent.push(command), Promise.resolve(answer)),
  }).bridge;
  return sent;
}

// Each row holds the command for a file, the one for a preview, a maker of the context, and what
// both commands must carry because of it. The drive needs nothing, hence its empty proof.
it.each([
  ['DiskFileBatchDownload', 'DiskFileDocDownloadAbs', () => ({}), {}],
  [
    'ShareDirFileBatchDownload',
    'ShareDirFileAbs',
    () => groupSpace(owner).addressContext!(),
    { data: { owner } },
  ],
  [
    'ZyvoTeamFileBatchDownload',
    'ZyvoTeamFileDocDownloadAbs',
    () => ({ extReqHead }),
    { extReqHead },
  ],
])('asks by %s and %s with the proof of that place', async (single, page, context, proof) => {
  const download_url = 'http://by-its-own-name.test/page?key=a';
  // One answer serves both requests: `getSingleUrl` takes the first of `file_list`,
  // `getDocPreviewUrl` the outer address.
  const sent = answerWith({ download_url, file_list: [{ download_url: 'file' }] });
  const item = await downloadUrlService.getSingleUrl(file('f', 'A'), { ...context(), type: 16 });
  expect(item).toEqual({ download_url: 'file' });
  const address = await downloadUrlService.getDocPreviewUrl(file('f', 'A'), context());
  // Path and query stay, while the host gives way to the one that `serviceAddress` puts in front.
  expect(address).toBe(serviceAddress('/page?key=a'));
  expect(sent).toMatchObject([proof, proof]);
  expect(sent).toMatchObject([
    { name: single, data: { file_list: [keys], download_type: 16 } },
    { name: page, data: keys },
  ]);
});

it("keeps the safebox's fresh token, also when its answer holds no address", async () => {
  // The empty `safe_rsp` still counts as a wrapping, so the token is renewed before the missing
  // address makes the request fail.
  const sent = answerWith({ safe_token: 'fresh', safe_rsp: {} });
  let token = 'old';
  const space = safeboxSpace({ get: () => token, renew: (fresh) => (token = fresh) });
  const asked = downloadUrlService.getDocPreviewUrl(file('f', 'A'), space.addressContext!());
  await expect(asked).rejects.toEqual({ ret: -1, msg: '请求预览链接失败' });
  // The context is made anew, as the one before still holds the old token.
  await downloadUrlService.getSingleUrl(file('f', 'A'), space.addressContext!());
  expect(sent).toMatchObject([
    { name: 'SafeBoxFileDocPreview', data: { safe_req: keys, safe_token: 'old' } },
    {
      name: 'SafeBoxFileBatchDownload',
      data: { safe_req: { file_list: [keys] }, safe_token: 'fresh' },
    },
  ]);
});

it('packs items by their folders, under a name that is cut between characters', async () => {
  const sent = answerWith({});
  const folder = new FileNode({ dir_key: 'd', dir_name: 'docs', pdir_key: 'B' });
  await downloadUrlService.getPackUrl([
    file('f', 'A', `a${'😀'.repeat(30)}.txt`),
    folder,
    file('g', 'A'),
  ]);
  // Both files of A share an entry although the folder of B stood between them.
  const pdir_list = [
    { pdir_key: 'A', dir_list: [], file_list: [keys, { file_id: 'g' }] },
    { pdir_key: 'B', dir_list: [{ dir_key: 'd', dir_name: 'docs' }], file_list: [] },
  ];
  // The letter and 27 emoji make 28 characters. Each emoji takes two UTF-16 units, so a plain
  // `slice` of the string would have kept fewer. The 3 counts all items, the folder too.
  const zip_filename = encodeURIComponent(`a${'😀'.repeat(27)}等3个文件`);
  expect(sent).toMatchObject([{ data: { pdir_list, zip_filename } }]);
});
