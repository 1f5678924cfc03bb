// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import { FileNode } from '@shared/model/fileNode';
import { zvToast } from '@shared/ui';
import ZvTeamShareDialog from './ZvTeamShareDialog.vue';

it('mails the link with the password that is on its way', async () => {
  const mails: string[] = [];
  // Does nothing until modifyShare is called, and then resolves that very request. The test thus
  // decides when the service has taken the password.
  let accept = () => {};
  startTestWindow({
    'relq.invoke': async ({ data }: { data: { content: string } }) => {
      mails.push(data.content);
      return {};
    },
  });
  vi.spyOn(zvToast, 'ok').mockImplementation(() => {});
  const service = {
    modifyShare: () => new Promise<object>((resolve) => (accept = () => resolve({}))),
  };
  const dialog = mount(ZvTeamShareDialog, {
    props: {
      service: service as never,
      shareInfo: { share_key: 'key', raw_url: 'http://link' },
      fileNodes: [new FileNode({ file_id: 'a', filename: 'a.txt' })],
      setting: false,
    },
  });
  const press = (name: string) =>
    dialog
      .findAll('button')
      .find((each) => each.text() === name)!
      .trigger('click');
  // Ticking the box gives the link a password; the request for it stays open through all the
  // presses below.
  await dialog.get('input[type="checkbox"]').setValue(true);
  await press('更多分享方式');
  await press('发送邮件');
  await press('发送');
  // Send was pressed before this. Had the mail not waited for the answer, its text would lack the
  // password and the check for exactly one mail ending in six signs would fail.
  accept();
  await flushPromises();
  expect(mails).toEqual([expect.stringMatching(/http:\/\/link 密码：\w{6}$/)]);
});
