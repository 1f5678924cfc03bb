import { reactive, ref } from 'vue';
import type { ShareItem, ZyvoShareModifyMsgRsp } from '@protocol';
import type { ShareService, ShareSettings } from '@shared/requests/shareService';
import { tellFailure, zvToast } from '@shared/ui';
import { PASSWORD_LENGTH, randomPassword } from '../sharePassword';
import { wishesInOrder } from '../wishesInOrder';
import { ShareAuthLevel } from './shareAuthLevel';

/**
 * The settings of a team's link while its dialog is open. Each change waits for the one before it,
 * so that the last one holds. After a refused one the dialog is to close.
 */
export function useTeamShareSettings(
  service: Pick<ShareService, 'modifyShare'>,
  shareInfo: ShareItem,
  on: { modified: (answer: ZyvoShareModifyMsgRsp) => void; refused: () => void },
) {
  const { share_key: shareKey = '', zyvo_share_auth_info: known = {} } = shareInfo;
  /** What the link has, as far as the dialog knows: only what the user makes of it is sent. */
  let saved: ShareSettings = {
    authLevel: known.auth_level || ShareAuthLevel.DOWNLOAD_READ,
    password: known.pass_word ?? '',
    limitVisitCount: known.limit_visit_count ?? 0,
    expiredTime: known.expired_time ?? 0,
  };
  const settings = reactive(fieldsOf(saved));
  /** What visitors have to give now, whatever stands in the field. */
  const acceptedPassword = ref(settings.sharePwd);
  const { carryOut, expected, ended } = wishesInOrder(shareKey, () => saved);
  let isOver = false;

  function enablePassword(isEnabled: boolean): void {
    settings.pwdEnable = isEnabled;
    settings.sharePwd = isEnabled ? known.pass_word || randomPassword() : '';
  }

  /** Another machine may have set it, or taken it away. */
  function showPassword(password: string): void {
    settings.pwdEnable = Boolean(password);
    settings.sharePwd = password;
  }

  function modifyTeamShare(): void {
    const wanted = checked();
    if (wanted) carryOut(wanted, () => modify(wanted)).catch(() => {});
  }

  async function modify(wanted: ShareSettings): Promise<void> {
    if (isOver) throw new Error('An earlier change was refused');
    try {
      const shareAuthInfo = changesOf(saved, wanted);
      const answer = await service.modifyShare({ shareKey, shareAuthInfo });
      const password = answer.zyvo_share_auth_info?.pass_word ?? wanted.password;
      if (chosen().password === wanted.password) showPassword(password);
      saved = { ...wanted, password };
      acceptedPassword.value = password;
      zvToast.ok('修改成功');
      on.modified(answer);
    } catch (error) {
      isOver = true;
      tellFailure(error, '修改失败');
      on.refused();
      throw error;
    }
  }

  /** Whether what was chosen holds, once all changes have ended; a password that is still to be sent goes first. */
  async function settle(): Promise<boolean> {
    const wanted = checked();
    if (!wanted) return false;
    if (wanted.password !== expected().password) modifyTeamShare();
    await ended();
    return !isOver;
  }

  /** Whether the dialog may close. In place of what can't hold, its fields show again what will. */
  function mayClose(): boolean {
    if (checked()) return true;
    Object.assign(settings, fieldsOf(expected()));
    return false;
  }

  /** Tells what is wrong and answers nothing when something is. */
  function checked(): ShareSettings | undefined {
    const { pwdEnable, sharePwd, limitEnable, limitVisitCount } = settings;
    if (pwdEnable && sharePwd.length < PASSWORD_LENGTH) {
      return void zvToast.error('密码长度必须为6位');
    }
    if (limitEnable && !/^[1-9]\d*$/.test(limitVisitCount)) {
      return void zvToast.error('访问人数必须为大于1的数字');
    }
    return chosen();
  }

  function chosen(): ShareSettings {
    const { authLevel, pwdEnable, sharePwd, limitEnable, limitVisitCount } = settings;
    return {
      authLevel,
      password: pwdEnable ? sharePwd : '',
      limitVisitCount: limitEnable ? Number(limitVisitCount) : 0,
      expiredTime: settings.expiredEnable ? Math.floor(settings.expiredTime.getTime() / 1000) : 0,
    };
  }

  return { settings, acceptedPassword, enablePassword, modifyTeamShare, mayClose, settle };
}

function fieldsOf({ authLevel, password, limitVisitCount, expiredTime }: ShareSettings) {
  return {
    authLevel,
    pwdEnable: Boolean(password),
    sharePwd: password,
    limitEnable: Boolean(limitVisitCount),
    /** As it was typed. */
    limitVisitCount: String(limitVisitCount || 1),
    expiredEnable: Boolean(expiredTime),
    expiredTime: expiredTime ? new Date(expiredTime * 1000) : endOfToday(),
  };
}

function changesOf(saved: ShareSettings, wanted: ShareSettings): Partial<ShareSettings> {
  const isChanged = ([name, value]: [string, unknown]) =>
    saved[name as keyof ShareSettings] !== value;
  return Object.fromEntries(Object.entries(wanted).filter(isChanged));
}

function endOfToday(): Date {
  return new Date(new Date().setHours(23, 59, 59, 0));
}
