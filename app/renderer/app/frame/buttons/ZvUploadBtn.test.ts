// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { zvToast } from '@shared/ui';
import { navModule } from '../navModule';
import ZvUploadBtn from './ZvUploadBtn.vue';

it('tells where to go with what is pasted, and only the drive would take', async () => {
  let type = 'file';
  const info = vi.spyOn(zvToast, 'info').mockImplementation(() => {});
  startTestWindow({ 'clipboard.getPasteValue': async () => ({ type }) });
  store.registerModule('nav', navModule);
  mount(ZvUploadBtn, { props: { isShown: true }, global: { plugins: [store] } });
  async function pasteIn(view: string): Promise<unknown> {
    store.commit('nav/setCurModAlias', view);
    const key = { key: 'v', keyCode: 86, bubbles: true };
    document.dispatchEvent(new KeyboardEvent('keydown', { ...key, ctrlKey: true }));
    document.dispatchEvent(new KeyboardEvent('keyup', key));
    await flushPromises();
    return info.mock.calls.splice(0).flat();
  }
  expect(await pasteIn('sharedir')).toEqual(['请点击左上角的“上传”按钮添加']);
  expect(await pasteIn('teamFile')).toEqual(['暂无此权限']);
  expect(await pasteIn('disk')).toEqual([]);
  type = 'placeHolder';
  expect(await pasteIn('sharedir')).toEqual(['云盘中的文件只能粘贴到“全部”的文件夹']);
  type = 'none';
  expect(await pasteIn('sharedir')).toEqual([]);
});
