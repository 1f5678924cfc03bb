// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import { zvUploader } from '@transfer/upload';
import { noteProcessor, setNotePictures } from './noteProcessor';
import { uploadNotePicture } from './uploadNotePicture';

it('uploads a picture that is pasted before the window is ready for uploads', async () => {
  startTestWindow({
    'remoteRequire.desktop.filePaths': () => ['/T/a'],
    'fs.fileLookup_': () => Promise.resolve([{ lastModified: 1, size: 1 }]),
    'upload.createEncrypt': (_id: string, path: string, tell: (event: object) => void) => {
      setTimeout(() => tell({ type: 'done', data: { file_sha: [path], file_size: 1 } }));
      return path;
    },
    'upload.startEncrypt': () => {},
    calcFileMd5: () => Promise.resolve('md5'),
    'relq.invoke': () => Promise.resolve({ file: { fast_flag: true, https_raw_url: 'final' } }),
  });
  const settle = vi.fn(() => true);
  setNotePictures({ settle, removeUploading: () => {} });
  const uploaded = uploadNotePicture(new File(['a'], 'a'));
  await new Promise((resolve) => setTimeout(resolve, 50));
  zvUploader.addProcessor('zvNote', noteProcessor);
  await uploaded;
  expect(settle).toHaveBeenCalledOnce();
});
