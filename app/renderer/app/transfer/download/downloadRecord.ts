import { stringCipher } from '../records';
import { commonFields } from '../records/commonFields';
import type { DownloadOptions } from './downloadOptions';
import type { DownloadTask } from './treeTask';

/** What the records of files and folders share. It holds no address, cookie or plain password. */
export function recordOf(task: DownloadTask, options: DownloadOptions) {
  const { protocol, shareDir } = options;
  return {
    ...commonFields(task),
    hasLocalName_: options.formerName !== undefined,
    savePath_: options.savePath,
    overwrite_: Boolean(options.overwrite),
    shareDir_: { ...shareDir, ...(shareDir?.owner && { owner: { ...shareDir.owner } }) },
    protocol_: protocol ? { ...protocol, pwd: stringCipher.encrypt(protocol.pwd) } : null,
  };
}
