import { BaseService } from './baseService';

/** The independent password. Callers give its MD5 digest; nothing of it is kept here. */
export class IndepPwdService extends BaseService {
  /** Answers `pwd_token` when it is asked for. */
  verifyPwd(options: { pwd: string; is_get_pwd_token?: boolean }) {
    return this.send('zyvoPwd', 'PwdVerify', 11005, {
      pwd_md5: options.pwd,
      is_get_pwd_token: options.is_get_pwd_token || false,
    });
  }

  addPwd({ pwd }: { pwd: string }) {
    return this.send('zyvoPwd', 'PwdAdd', 11002, { pwd_md5: pwd });
  }

  deletePwd({ pwd }: { pwd: string }) {
    return this.send('zyvoPwd', 'PwdDelete', 11003, { pwd_md5: pwd });
  }

  modifyPwd({ oldPwd, newPwd }: { oldPwd: string; newPwd: string }) {
    return this.send('zyvoPwd', 'PwdModify', 11004, { old_pwd_md5: oldPwd, new_pwd_md5: newPwd });
  }
}
