import type { Place } from '@core/place';
import type { FileNode } from '@shared/model/fileNode';
import { zvLimit, zvToast } from '@shared/ui';
import { sortPaths, zvUploader, type Finished } from '@transfer/upload';
import { mayUpload } from './destinations';

/** Files and folders of this computer were dropped on, or pasted into, a folder . */
export async function uploadDropped(
  destDir: FileNode,
  paths: string[],
  place: Place,
  done?: Finished,
) {
  const { folders, files } = await sortPaths(paths);
  const first = folders[0] ?? files[0];
  if (first === undefined || !mayUpload(place)) return;
  const name = zvLimit(first.split(/[\\/]/).at(-1)!);
  const count = folders.length + files.length;
  zvToast.info(count > 1 ? `开始上传 ${name}等 ${count}个文件(夹)` : `开始上传 ${name}`);
  await zvUploader.dndUpload(destDir, { folders, files }, place, done);
}
