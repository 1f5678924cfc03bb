import { ref } from 'vue';
import { report } from '@shared/base/report';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { tellFailure, zvToast } from '@shared/ui';
import { openShared } from './openShared';
import { isSharePassword, randomPassword } from './sharePassword';
import { wishesInOrder } from './wishesInOrder';

/**
 * The password of a new link while its dialog is open. Each wish shows at once and waits for the one
 * before it, so that the last one holds and none is sent twice. `saved` is told what the service has taken.
 */
export function useLinkPassword(shareKey: string, saved: (password: string) => void) {
  const service = shareServices('ZYVO_TEAM');
  /** What the field holds. */
  const pwd = ref('');
  /** What the service holds. */
  const oriPwd = ref('');
  const wishes = wishesInOrder(shareKey, () => oriPwd.value);
  const hasField = ref(false);
  /** What has come of the wish that ended last. */
  let hasFailed = false;

  /** Answers whether it worked; a failure is told. */
  async function carryOut(password: string, work: () => Promise<void> | void): Promise<boolean> {
    try {
      await wishes.carryOut(password, async (isHeld) => {
        // What has failed may have been carried out all the same.
        if (!isHeld) take((await openShared(shareKey)).pwd);
        await work();
      });
      hasFailed = false;
    } catch (error) {
      hasFailed = true;
      tellFailure(error);
    }
    return !hasFailed;
  }

  function take(password: string): void {
    oriPwd.value = password;
    saved(password);
  }

  function set(password: string): Promise<boolean> {
    return carryOut(password, async () => {
      const before = oriPwd.value;
      if (password === before) return;
      if (!password) {
        await service.removeSharePassword({ shareKey });
      } else if (before) {
        report.hot('sharebox_modpwd');
        await service.modifySharePassword({ shareKey, password });
        zvToast.ok('修改成功');
      } else {
        report.hot('sharebox_addpwd');
        await service.createSharePassword({ shareKey, password });
      }
      take(password);
    });
  }

  /** The field comes and goes with the wish, and back if that is refused and nothing else was chosen since. */
  async function show(password: string): Promise<void> {
    pwd.value = password;
    hasField.value = Boolean(password);
    const isRefused = !(await set(password));
    if (isRefused && wishes.expected() === oriPwd.value) showHeld(password);
  }

  /** What was typed meanwhile stays. */
  function showHeld(shown: string): void {
    if (pwd.value !== shown) return;
    pwd.value = oriPwd.value;
    hasField.value = Boolean(pwd.value);
  }

  const add = () => void show(randomPassword());
  const remove = () => void show('');

  /** Answers whether the field holds what can be a password, or none. */
  function commit(): boolean {
    const password = pwd.value;
    if (password && !isSharePassword(password)) {
      zvToast.error('请输入6位数字或字母');
      return false;
    }
    if (password === wishes.expected()) hasField.value = Boolean(password);
    else if (password) void set(password);
    else remove();
    return true;
  }

  /** Whether the dialog may close. In place of what can't be a password, the field shows again the one that will hold. */
  function mayClose(): boolean {
    const isValid = commit();
    if (!isValid) pwd.value = wishes.expected();
    return isValid;
  }

  /** Answers whether the service has the user's last wish, also one that came while this waited. */
  async function settle(): Promise<boolean> {
    if (!commit()) return false;
    hasFailed = false;
    await wishes.ended();
    if (hasFailed) return false;
    const shown = oriPwd.value;
    await carryOut(shown, () => {});
    showHeld(shown);
    await wishes.ended();
    return !hasFailed;
  }

  return { pwd, oriPwd, hasField, add, remove, commit, mayClose, settle };
}
