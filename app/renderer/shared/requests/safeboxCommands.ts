import type { LoadParams, ServiceRecord } from '@bridge';
import { bridge } from '../bridge';
import type { FileNode } from '../model/fileNode';
import { ContentCommands } from './contentCommands';
import { toItemLists } from './itemRecords';

interface SafeMoveOptions {
  fileNodes: readonly FileNode[];
  srcPdirKey: string;
  dstPdirKey: string;
  srcPPdirKey?: string;
  dstPPdirKey?: string;
  safeToken: string;
}

/**
 * The safebox. A command on its items wraps its request in `safe_req` beside the safe token; the
 * answer comes in `safe_rsp` beside a fresh one, which the caller keeps.
 */
export class SafeboxCommands extends ContentCommands {
  checkSafeBoxStatus() {
    return this.sendSafe('SafeBoxCheckStatus', 28406);
  }

  checkSafeBoxPassword({ safeKey }: { safeKey: string }) {
    return this.sendSafe('SafeBoxPasswordVerify', 28405, { safe_key: safeKey });
  }

  modifySafeBoxPassword({ oldSafeKey, newSafeKey }: { oldSafeKey: string; newSafeKey: string }) {
    return this.sendSafe('SafeBoxPasswordMod', 28404, {
      old_safe_key: oldSafeKey,
      new_safe_key: newSafeKey,
    });
  }

  setSafeBoxPassword(options: {
    safeKey: string;
    safeStrategy?: ServiceRecord;
    items?: ServiceRecord[];
    isResetPwd?: boolean;
  }) {
    return this.sendSafe('SafeBoxPasswordSet', 28403, {
      safe_key: options.safeKey,
      safe_strategy: options.safeStrategy,
      items: options.items,
      reset_password: options.isResetPwd || false,
    });
  }

  fetchSafeBoxPublicKey() {
    return this.sendSafe('SafeBoxPublicKeyGet', 28408);
  }

  sendSafeBoxVerifyCode(options: { verifyType: number; verifyId?: string; isResetPwd?: boolean }) {
    return this.sendSafe('SafeBoxSendVerifyCode', 28460, {
      verify_type: options.verifyType,
      verify_id: options.verifyId || '',
      is_reset_pwd: options.isResetPwd || false,
    });
  }

  checkSafeBoxVerifyCode(options: { verifyType: number; verifyId?: string; verifyCode: string }) {
    return this.sendSafe('SafeBoxCheckVerifyCode', 28459, {
      verify_type: options.verifyType,
      verify_id: options.verifyId || '',
      verify_code: options.verifyCode,
    });
  }

  fetchSafeBoxQuestion({ isAll }: { isAll?: boolean }) {
    return this.sendSafe('SafeBoxGetSafeQuestion', 28400, { get_all_question: isAll });
  }

  checkSafeBoxQuestion({ items }: { items: ServiceRecord[] }) {
    return this.sendSafe('SafeBoxVerifySafeQuestion', 28401, { items });
  }

  fetchSafeBoxStrategy() {
    return this.sendSafe('SafeBoxGetSafeStrategy', 28461);
  }

  setSafeBoxStrategy({ safeKey, safeStrategy }: { safeKey: string; safeStrategy: ServiceRecord }) {
    return this.sendSafe('SafeBoxSetSafeStrategy', 28462, {
      safe_key: safeKey,
      safe_strategy: safeStrategy,
    });
  }

  refreshSafeBoxToken({ safeToken }: { safeToken: string }) {
    return this.sendSafe('SafeBoxRefreshToken', 28407, { local_safe_token: safeToken });
  }

  createSafeBoxDir(options: {
    safeReq: { pdirKey: string; dirName: string };
    safeToken: string;
  }): Promise<ServiceRecord> {
    const { pdirKey, dirName } = options.safeReq;
    return bridge().sdk.disk.createSafeBoxDir(pdirKey, dirName, options.safeToken);
  }

  fetchSafeBoxDirPath({ dirKey, safeToken }: { dirKey: string; safeToken: string }) {
    return this.sendSafe('SafeBoxDirPathGet', 28443, { dir_key: dirKey, safe_token: safeToken });
  }

  /** May answer twice. */
  fetchSafeBoxDirFileBatchList(options: {
    dirKey: string;
    safeToken: string;
    loadParams: LoadParams;
  }) {
    const { dirKey, safeToken, loadParams } = options;
    return bridge().sdk.disk.fetchSafeBoxList(dirKey, safeToken, loadParams);
  }

  renameSafeBoxDir(options: {
    ppdirKey: string;
    pdirKey: string;
    dirKey: string;
    dstDirName: string;
    srcDirName: string;
    safeToken: string;
  }) {
    const request = {
      ppdir_key: options.ppdirKey,
      pdir_key: options.pdirKey,
      dir_key: options.dirKey,
      dst_dir_name: options.dstDirName,
      src_dir_name: options.srcDirName,
    };
    return this.sendWrapped('SafeBoxDirAttrModify', 28432, request, options.safeToken);
  }

  renameSafeBoxFile(options: {
    ppdirKey: string;
    pdirKey: string;
    fileId: string;
    dstFileName: string;
    srcFileName: string;
    safeToken: string;
  }) {
    const request = {
      ppdir_key: options.ppdirKey,
      pdir_key: options.pdirKey,
      file_id: options.fileId,
      filename: options.dstFileName,
      src_filename: options.srcFileName,
    };
    return this.sendWrapped('SafeBoxFileRename', 28430, request, options.safeToken);
  }

  removeSafeBoxDirFile(options: { fileNodes: readonly FileNode[]; safeToken: string }) {
    const request = toItemLists(options.fileNodes);
    return this.sendWrapped('SafeBoxDirFileBatchDel', 28425, request, options.safeToken);
  }

  moveSafeBoxDirFile(options: SafeMoveOptions) {
    const request = toSafeMove(options);
    return this.sendWrapped('SafeBoxDirFileBatchMove', 28433, request, options.safeToken);
  }

  /** From the drive; needs no token. */
  moveFileToSafeBox({ fileNodes }: { fileNodes: readonly FileNode[] }) {
    return this.sendSafe('SafeBoxMoveIn', 28450, toItemLists(fileNodes));
  }

  moveFileOutFromSafeBox(options: SafeMoveOptions) {
    return this.sendWrapped('SafeBoxMoveOut', 28451, toSafeMove(options), options.safeToken);
  }

  private sendSafe(name: string, cmd: number, data?: ServiceRecord) {
    return this.send('zyvoSafeBox', name, cmd, data);
  }

  private sendWrapped(name: string, cmd: number, request: ServiceRecord, safeToken: string) {
    return this.sendSafe(name, cmd, { safe_req: request, safe_token: safeToken });
  }
}

function toSafeMove(options: SafeMoveOptions) {
  return {
    ...toItemLists(options.fileNodes),
    src_pdir_key: options.srcPdirKey,
    dst_pdir_key: options.dstPdirKey,
    src_ppdir_key: options.srcPPdirKey || '',
    dst_ppdir_key: options.dstPPdirKey || '',
  };
}
