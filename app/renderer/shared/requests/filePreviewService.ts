/*
 * Sends the commands that preview documents, list archives and unpack them. `fieldsOf` names the
 * file in the same way for the preview, the listing and the progress query, while `decompress`
 * writes its own fields because it names a source and a destination. A running task is followed or
 * cancelled by its `taskId`, which the caller has to keep, as nothing is stored here.
 */
import { BaseService } from './baseService';
import { serviceNamespace } from './serviceNamespace';

export interface PreviewedFile {
  pdirKey: string;
  fileId: string;
  /** The caller when missing. */
  fileOwner?: number;
}

export interface DecompressOrder extends PreviewedFile {
  dstPdirKey: string;
  dstPPdirKey: string;
  password?: string;
  /** Entries of the archive; without any, all of it. */
  selectedList?: readonly { getId(): string }[];
}

/** Has the service look into documents and archives, and unpack these. */
export class FilePreviewService extends BaseService {
  fetchDocPreviewInfo(file: PreviewedFile & { fileType: string; resultType?: number }) {
    return this.send('FilePreviewDocPreview', {
      ...fieldsOf(file),
      file_type: file.fileType,
      result_type: file.resultType ?? 1,
    });
  }

  fetchCompressPreviewInfo(archive: PreviewedFile) {
    return this.send('FilePreviewCompressedFileListGet', fieldsOf(archive));
  }

  decompress(order: DecompressOrder) {
    // The number of keys decides the form of the request: none gives type 0 and no path, one gives
    // type 1 and `cur_dir_file_path`, and five give type 2 and `cur_dir_file_paths`. An empty
    // password is left out altogether.
    const keys = order.selectedList?.map((entry) => entry.getId()) ?? [];
    return this.send('FilePreviewCompressedFileDecompress', {
      src_pdir_key: order.pdirKey,
      src_file_id: order.fileId,
      dst_pdir_key: order.dstPdirKey,
      dst_ppdir_key: order.dstPPdirKey,
      file_owner: order.fileOwner ?? 0,
      decompress_type: Math.min(keys.length, 2),
      ...(order.password && { password: order.password }),
      ...(keys.length === 1 && { cur_dir_file_path: keys[0] }),
      ...(keys.length > 1 && { cur_dir_file_paths: keys }),
    });
  }

  queryCompressProgress(task: PreviewedFile & { taskId?: string }) {
    return this.send('FilePreviewCompressedFileProgressQuery', {
      ...fieldsOf(task),
      task_id: task.taskId,
    });
  }

  cancelDecompress({ taskId }: { taskId?: string }) {
    return this.send('FilePreviewCompressedFileDecompressCancel', { task_id: taskId });
  }
}

export const namespace = serviceNamespace((space) => new FilePreviewService(space));

/**
 * The default stands in only for a missing owner, so the field is sent as 0 then and never left
 * out.
 */
function fieldsOf({ pdirKey, fileId, fileOwner = 0 }: PreviewedFile) {
  return { pdir_key: pdirKey, file_id: fileId, file_owner: fileOwner };
}
