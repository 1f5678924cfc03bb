import { ref } from 'vue';
import { report } from '@shared/base/report';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { tellFailure, zvToast } from '@shared/ui';
import { openShared } from './openShared';
import { isSharePassword, randomPassword } from './sharePassword';
import { wishesInOrder } from './wishesInOrder';

/**
 * The password of a new link while its dialog is open. Each wish waits for the one before it, so
 * that the last one holds and none is sent twice. `saved` is told what the service has taken.
 */
export function useLinkPassword(shareKey: string, saved: (password: string) => void) {
  const service = shareServices('ZYVO_TEAM');
  /** What the field holds. */
  const pwd = ref('');
  /** What the service holds. */
  const oriPwd = ref('');
  const wishes = wishesInOrder(shareKey, () => oriPwd.value);
  let failures = 0;

  function carryOut(password: string, work: () => Promise<void> | void): Promise<void> {
    const request = wishes.carryOut(password, async (isHeld) => {
      // What has failed may have been carried out all the same.
      if (!isHeld) take((await openShared(shareKey)).pwd);
      await work();
    });
    return request.catch((error) => {
      failures += 1;
      tellFailure(error);
    });
  }

  function take(password: string): void {
    oriPwd.value = password;
    saved(password);
  }

  function showHeld(): void {
    pwd.value = oriPwd.value;
  }

  function add(): void {
    const password = randomPassword();
    void carryOut(password, async () => {
      if (!oriPwd.value) {
        report.hot('sharebox_addpwd');
        await service.createSharePassword({ shareKey, password });
        take(password);
      }
      showHeld();
    });
  }

  function remove(): void {
    const shown = pwd.value;
    void carryOut('', async () => {
      if (oriPwd.value) await service.removeSharePassword({ shareKey });
      // What was typed meanwhile stays. Without the rest the field goes, and would commit it by that.
      if (pwd.value === shown) pwd.value = '';
      take('');
    }).then(() => (pwd.value ||= oriPwd.value));
  }

  function commit(): void {
    const password = pwd.value;
    if (!password) return remove();
    if (!isSharePassword(password)) return zvToast.error('请输入6位数字或字母');
    if (!wishes.expected() && password === oriPwd.value) return;
    void carryOut(password, async () => {
      if (password === oriPwd.value) return;
      report.hot('sharebox_modpwd');
      await service.modifySharePassword({ shareKey, password });
      take(password);
      zvToast.ok('修改成功');
    });
  }

  /** Whether the dialog may close. In place of what can't be a password, the field shows again the one that will hold. */
  function mayClose(): boolean {
    if (!pwd.value || isSharePassword(pwd.value)) return true;
    commit();
    pwd.value = wishes.expected();
    return false;
  }

  /** Whether the user's wishes hold; a password of the field that doesn't yet is tried again. */
  async function settle(): Promise<boolean> {
    const failuresBefore = failures;
    if (pwd.value !== oriPwd.value && pwd.value !== wishes.expected()) commit();
    await wishes.ended();
    const holds = () => failures === failuresBefore && pwd.value === oriPwd.value;
    if (holds()) await carryOut(pwd.value, showHeld);
    return holds();
  }

  return { pwd, oriPwd, add, remove, commit, mayClose, settle };
}
