import type { FolderLoadParams, SafeBoxRecord, SdkReadbale } from '@bridge';
import type { SafeAnswer, SafeStrategy } from '@protocol';
import type { FileNode } from '../model/fileNode';
import { unwrapped } from './answers';
import type { BaseService } from './baseService';
import { folderExistOption } from './folderExistOption';
import { toItemLists } from './itemRecords';
import { noticeTokenEnd, noticingTokenEnd } from './safeTokenEnd';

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
export function safeboxRequests(service: BaseService) {
  return {
    checkSafeBoxStatus() {
      return service.send('SafeBoxCheckStatus');
    },

    checkSafeBoxPassword({ safeKey }: { safeKey: string }) {
      return service.send('SafeBoxPasswordVerify', { safe_key: safeKey });
    },

    modifySafeBoxPassword({ oldSafeKey, newSafeKey }: { oldSafeKey: string; newSafeKey: string }) {
      return service.send('SafeBoxPasswordMod', {
        old_safe_key: oldSafeKey,
        new_safe_key: newSafeKey,
      });
    },

    setSafeBoxPassword(options: {
      safeKey: string;
      safeStrategy?: SafeStrategy;
      items?: SafeAnswer[];
      isResetPwd?: boolean;
    }) {
      return service.send('SafeBoxPasswordSet', {
        safe_key: options.safeKey,
        safe_strategy: options.safeStrategy,
        items: options.items,
        reset_password: options.isResetPwd || false,
      });
    },

    fetchSafeBoxPublicKey() {
      return service.send('SafeBoxPublicKeyGet');
    },

    sendSafeBoxVerifyCode(options: {
      verifyType: number;
      verifyId?: string;
      isResetPwd?: boolean;
    }) {
      return service.send('SafeBoxSendVerifyCode', {
        verify_type: options.verifyType,
        verify_id: options.verifyId || '',
        is_reset_pwd: options.isResetPwd || false,
      });
    },

    checkSafeBoxVerifyCode(options: { verifyType: number; verifyId?: string; verifyCode: string }) {
      return service.send('SafeBoxCheckVerifyCode', {
        verify_type: options.verifyType,
        verify_id: options.verifyId || '',
        verify_code: options.verifyCode,
      });
    },

    fetchSafeBoxQuestion({ isAll }: { isAll?: boolean }) {
      return service.send('SafeBoxGetSafeQuestion', { get_all_question: isAll });
    },

    checkSafeBoxQuestion({ items }: { items: SafeAnswer[] }) {
      return service.send('SafeBoxVerifySafeQuestion', { items });
    },

    fetchSafeBoxStrategy() {
      return service.send('SafeBoxGetSafeStrategy');
    },

    setSafeBoxStrategy({ safeKey, safeStrategy }: { safeKey: string; safeStrategy: SafeStrategy }) {
      return service.send('SafeBoxSetSafeStrategy', {
        safe_key: safeKey,
        safe_strategy: safeStrategy,
      });
    },

    refreshSafeBoxToken({ safeToken }: { safeToken: string }) {
      return service.send('SafeBoxRefreshToken', { local_safe_token: safeToken });
    },

    createSafeBoxDir(options: {
      safeReq: { pdirKey: string; dirName: string; isNew?: boolean };
      safeToken: string;
    }) {
      const { safeReq, safeToken } = options;
      const { pdirKey, dirName, isNew } = safeReq;
      const option = isNew ? [folderExistOption(safeReq)] : [];
      const disk = service.disk();
      return noticingTokenEnd(disk.createSafeBoxDir(pdirKey, dirName, safeToken, ...option));
    },

    fetchSafeBoxDirPath({ dirKey, safeToken }: { dirKey: string; safeToken: string }) {
      return service.send('SafeBoxDirPathGet', { dir_key: dirKey, safe_token: safeToken });
    },

    /** May answer twice. */
    fetchSafeBoxDirFileBatchList(options: {
      dirKey: string;
      safeToken: string;
      loadParams: FolderLoadParams;
    }): SdkReadbale<SafeBoxRecord> {
      const { dirKey, safeToken, loadParams } = options;
      const answers = unwrapped(service.disk().fetchSafeBoxList(dirKey, safeToken, loadParams));
      return {
        then: (received, failed) =>
          answers.then(received, (failure) => {
            noticeTokenEnd(failure);
            failed?.(failure);
          }),
      };
    },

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
      return service.send('SafeBoxDirAttrModify', {
        safe_req: request,
        safe_token: options.safeToken,
      });
    },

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
      return service.send('SafeBoxFileRename', {
        safe_req: request,
        safe_token: options.safeToken,
      });
    },

    removeSafeBoxDirFile(options: { fileNodes: readonly FileNode[]; safeToken: string }) {
      const request = toItemLists(options.fileNodes);
      return service.send('SafeBoxDirFileBatchDel', {
        safe_req: request,
        safe_token: options.safeToken,
      });
    },

    moveSafeBoxDirFile(options: SafeMoveOptions) {
      const request = toSafeMove(options);
      return service.send('SafeBoxDirFileBatchMove', {
        safe_req: request,
        safe_token: options.safeToken,
      });
    },

    /** From the drive; needs no token. */
    moveFileToSafeBox({ fileNodes }: { fileNodes: readonly FileNode[] }) {
      return service.send('SafeBoxMoveIn', toItemLists(fileNodes));
    },

    moveFileOutFromSafeBox(options: SafeMoveOptions) {
      return service.send('SafeBoxMoveOut', {
        safe_req: toSafeMove(options),
        safe_token: options.safeToken,
      });
    },
  };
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
