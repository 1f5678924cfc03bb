import { date } from '@shared/base/formatDate';
import { pause } from '@shared/base/pause';
import { bridge } from '@shared/bridge';
import { FileNode } from '@shared/model/fileNode';
import { isOutage, TaskState } from '@transfer/tasks';
import { FileTask, LocalFileNode, uploadEngine, zvUploader } from '@transfer/upload';

const TRIED_AGAIN_AFTER = 10_000;

/**
 * Uploads the picture, outside the queue and however long the service is away; `noteProcessor` hears how
 * that ends. A picture that lies nowhere on this computer goes by a temporary copy. Rejects when that can't
 * be written. `kept` is the same picture where no other program can delete it.
 */
export async function uploadNotePicture(picture: File, kept = () => picture): Promise<void> {
  const [ownPath] = await window.remoteRequire('desktop').filePaths([picture]);
  const filename = ownPath ? picture.name : nameOfCopy(picture);
  let path = ownPath || (await copyOf(picture));
  const fileNode = new LocalFileNode({
    file_id: `__upload_file__${filename}`,
    filename,
    file_size: picture.size,
    ...(ownPath && { file_mtime: picture.lastModified }),
    tempcreate: true,
    _category: 'zvNote',
    _raw_file: { path },
  });
  const destDir = new FileNode({ dir_key: 'zvNote', pdir_key: '', dir_name: '' });
  const task = new FileTask(uploadEngine, { fileNode, destDir });
  const tryAgain = async () => {
    // The original may be gone before the service is back, with the card on which it lies.
    if (path === ownPath) {
      path = await copyOf(kept()).catch(() => path);
      fileNode.setRawFile({ path });
    }
    await pause(TRIED_AGAIN_AFTER);
    task.goOn();
  };
  await zvUploader.ready;
  await new Promise<void>((resolve) => {
    task.$on('statechange', (state) => {
      if (state === TaskState.IDLE) task.start();
      else if (state === TaskState.READY) task.changeState(TaskState.RUNNING);
      else if (state === TaskState.FAIL && isOutage(task.getErrorInfo())) {
        void tryAgain();
      } else if (!task.isAlive()) resolve();
    });
    task.start();
  });
  if (path !== ownPath) bridge().fs.deleteFile(path).catch(console.warn);
}

async function copyOf(picture: File): Promise<string> {
  return bridge().fs.writeTempFile(nameOfCopy(picture), await base64Of(picture));
}

/** Nothing of it comes from the clipboard but a plain word for its ending. */
function nameOfCopy({ type }: File): string {
  const ending = /^image\/([a-z]{1,8})$/i.exec(type)?.[1] ?? 'picture';
  return `${date('yyyymmddHHMMss')}.${ending}`;
}

function base64Of(picture: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve((reader.result as string).replace(/^.*,/, ''));
    reader.onerror = () => reject(reader.error!);
    reader.readAsDataURL(picture);
  });
}
