// @vitest-environment happy-dom
import { createApp, nextTick, ref } from 'vue';
import { expect, it, onTestFinished, vi } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import type { ListedTask } from '@features/transfers';
import { FileNode } from '@shared/model/fileNode';
import { destinationText, useDestinations } from './destinations';

/**
 * Stubs just what the code under test asks of a task. The key names the folder to look up, the
 * place is the path as the upload knew it.
 */
const upload = (key: string, place: string) =>
  ({
    isDone: () => true,
    getParent: () => undefined,
    getCategory: () => 'disk',
    getDestDirNode: () => new FileNode({ dir_key: key }),
    getDestPathText: () => place,
  }) as unknown as ListedTask;

it('names the space of a document that was saved into a folder without a known path', () => {
  // No place is known for this folder and the task has no path, so the category decides. `disk`
  // has no name of its own and stays empty.
  const places = ['safebox', 'sharedir', 'disk'].map((category) =>
    destinationText({ ...upload('key', ''), getCategory: () => category } as never),
  );
  expect(places).toEqual(['保险箱', '共享组', '']);
});

it('tells where uploads lie by now, asks once for each folder, and anew when the user comes back', async () => {
  let name = '公司';
  const main = startTestWindow({
    'relq.invoke': async ({ data }: { data: { dir_key: string } }) => {
      // A refused lookup stores no place, so the text falls back on the path that the task brought
      // along.
      if (data.dir_key === 'gone') throw { ret: 1019, msg: 'gone' };
      return {
        items: [
          { dir_key: 'top', dir_name: '全部' },
          { dir_key: 'work', dir_name: name },
        ],
      };
    },
  });
  const tasks = [
    upload('work', '全部/工作'),
    upload('work', '全部/工作'),
    upload('gone', '全部/旧'),
    // Begun while the service didn't answer.
    upload('unnamed', ''),
  ];
  // The second upload isn't shown at first, yet gets its text, because places are kept by folder
  // key.
  const shown = ref(1);
  const setup = () => (
    useDestinations(
      () => tasks.slice(0, shown.value),
      () => true,
    ),
    () => null
  );
  const app = createApp({ setup });
  onTestFinished(() => app.unmount());
  app.mount(document.createElement('div'));
  const texts = () => tasks.map(destinationText);

  await vi.waitFor(() => expect(texts()).toEqual(['Zyvo/公司', 'Zyvo/公司', 'Zyvo/旧', '']));
  shown.value = 4;
  await nextTick();
  // Four tasks, three questions: `work` in the first round, then `gone` and `unnamed`, while the
  // second `work` is skipped.
  expect(main.calls.filter(([member]) => member === 'relq.invoke')).toHaveLength(3);
  name = '总公司';
  // Coming back forgets what was asked, so the new name arrives.
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() =>
    expect(texts()).toEqual(['Zyvo/总公司', 'Zyvo/总公司', 'Zyvo/旧', 'Zyvo/总公司']),
  );
});
