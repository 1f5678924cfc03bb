import { BaseService } from './baseService';

/** The independent password. Callers give its MD5 digest; nothing of it is kept here. */
export class IndepPwdService extends BaseService {
  /** Answers `pwd_token` when it is asked for. */
  verifyPwd(options: { pwd: string; is_get_pwd_token?: boolean }) {
    return this.send('PwdVerify', {
      pwd_md5: options.pwd,
      is_get_pwd_token: options.is_get_pwd_token || false,
    });
  }

  addPwd({ pwd }: { pwd: string }) {
    return this.send('PwdAdd', { pwd_md5: pwd });
  }

  deletePwd({ pwd }: { pwd: string }) {
    return this.send('PwdDelete', { pwd_md5: pwd });
  }

  modifyPwd({ oldPwd, newPwd }: { oldPwd: string; newPwd: string }) {
    return this.send('PwdModify', { old_pwd_md5: oldPwd, new_pwd_md5: newPwd });
  }
}
