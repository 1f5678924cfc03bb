// @vitest-environment happy-dom
import { expect, it, onTestFinished, vi } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import { zvUploader } from '@transfer/upload';
import { noteProcessor, setNotePictures } from './noteProcessor';
import { uploadNotePicture } from './uploadNotePicture';

const answer = { file: { fast_flag: true, https_raw_url: 'final' } };
/**
 * `filePaths` names a path, so the picture counts as a file of this computer and is first uploaded
 * from there, not from a copy.
 */
const local = {
  'remoteRequire.desktop.filePaths': () => ['/T/a'],
  'fs.fileLookup_': () => Promise.resolve([{ lastModified: 1, size: 1 }]),
  'upload.createEncrypt': (_id: string, path: string, tell: (event: object) => void) => {
    // The timer lets `createEncrypt` return its id before the end is told. With fake timers it
    // fires only when the time is advanced.
    setTimeout(() => tell({ type: 'done', data: { file_sha: [path], file_size: 1 } }));
    return path;
  },
  'upload.startEncrypt': () => {},
  calcFileMd5: () => Promise.resolve('md5'),
};

it('uploads a picture that is pasted before the window is ready for uploads', async () => {
  startTestWindow({ ...local, 'relq.invoke': () => Promise.resolve(answer) });
  const settle = vi.fn(() => true);
  setNotePictures({ settle, refuse: () => {} });
  // Not awaited yet: the upload itself waits for `zvUploader.ready`, and the processor is added
  // only further down.
  const uploaded = uploadNotePicture(new File(['a'], 'a'));
  await new Promise((resolve) => setTimeout(resolve, 50));
  zvUploader.addProcessor('zvNote', noteProcessor);
  await uploaded;
  expect(settle).toHaveBeenCalledOnce();
});

it('tries it again for as long as the service is away, from a copy before long', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  // This rejection has to count as an outage for `isOutage`; with another error the task would end
  // instead of being tried again.
  const ask = vi.fn((): Promise<object> => Promise.reject({ ret: -101 }));
  const copy = vi.fn(() => Promise.resolve('/T/copy'));
  startTestWindow({
    ...local,
    'fs.writeTempFile': copy,
    'fs.deleteFile': () => Promise.resolve(),
    'relq.invoke': ask,
  });
  const settle = vi.fn(() => true);
  setNotePictures({ settle, refuse: () => {} });
  // The processor added by the test above is still in place, since both use the same `zvUploader`.
  // The promise stays open until the task has ended, so it can't be awaited here.
  void uploadNotePicture(new File(['a'], 'a'));
  // Each look first lets ten seconds pass, as long as the pause before another try.
  const after = (count: () => number) => async () => {
    await vi.advanceTimersByTimeAsync(10_000);
    return count();
  };
  await expect.poll(after(() => ask.mock.calls.length)).toBeGreaterThan(20);
  // After the first failure the path is that of the copy and no longer the picture's own, so later
  // tries write no other.
  expect(copy).toHaveBeenCalledOnce();
  ask.mockResolvedValue(answer);
  await expect.poll(after(() => settle.mock.calls.length)).toBe(1);
});
