/*
 * Puts together what announces one file to the service, from the task, its node and its batch. The
 * node's category decides what goes along: a 'zvNote' file gets no place, and only a 'sharedir'
 * file names the owner of its folder. The hashes come from the caller and may be undefined.
 */
import { FolderTask } from '../tasks';
import type { FileTask } from './fileTask';
import { sendableTime } from './mediaDetails';
import type { PreUploadItem } from './uploadEngine';

const FROM_SHARED_GROUP = 3;

/** What the service is told of a file before any of it is sent. */
export function preUploadItem(task: FileTask, sha?: string, md5?: string): PreUploadItem {
  const node = task.getFileNode();
  const owner = node.getCategory() === 'sharedir' ? task.getExtraInfo()?.owner : undefined;
  const batch = task.getBatchInfo();
  const replaced = task.replacesExisting() ? node.getReplaced() : undefined;
  const { upload_id } = task.getExtraInfo() ?? {};
  const place = {
    ppdir_key: node.getPPdirKey(),
    pdir_key: node.getPdirKey(),
    file_id: task.getCloudId() ?? task.getUniqueId(),
    upload_id,
    // An older client's file may be there by its name: nobody has heard of its end.
    ...(!upload_id && !task.replacesExisting() && { file_exist_option: undefined }),
  };
  // The order counts: place is spread after file_exist_option, so its undefined wins over the
  // task's option when there is no upload_id and nothing is replaced. A 'zvNote' file skips that
  // spread and keeps the option.
  return {
    file_size: task.getSize(),
    filename: node.getName(),
    file_sha: sha,
    file_md5: md5,
    file_exist_option: task.file_exist_option,
    ...(node.getCategory() !== 'zvNote' && place),
    replaced_file: replaced && { ...replaced, in_safebox: node.getCategory() === 'safebox' },
    file_attr_mtime: sendableTime(node.getModifyTime()),
    ext_info: {
      ...node.getExtInfo(),
      ...(owner && {
        album_owner_uin: owner.share_root_dir_uin,
        album_dir_key: owner.share_root_dir_key,
        from_source: FROM_SHARED_GROUP,
      }),
      batch_id: batch.batch_id,
      total_num: batch.batch_total,
      number: batch.current_index,
      file_upload_type: task.getParent() instanceof FolderTask ? 1 : 0,
    },
  };
}
