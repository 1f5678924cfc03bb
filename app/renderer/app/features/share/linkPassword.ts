import { computed, ref } from 'vue';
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
  const hasField = computed(() => Boolean(wishes.expected() || pwd.value));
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

  function set(password: string): Promise<void> {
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

  /** The field comes and goes with the wish, and back if that is refused. */
  async function show(password: string): Promise<void> {
    pwd.value = password;
    await set(password);
    showHeld(password);
  }

  /** What was typed meanwhile stays. */
  function showHeld(shown: string): void {
    if (pwd.value === shown) pwd.value = wishes.expected();
  }

  const add = () => void show(randomPassword());
  const remove = () => void show('');

  function commit(): void {
    const password = pwd.value;
    if (password === wishes.expected()) return;
    if (!password) remove();
    else if (isSharePassword(password)) void set(password);
    else zvToast.error('请输入6位数字或字母');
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
    commit();
    await wishes.ended();
    const holds = () => failures === failuresBefore && pwd.value === oriPwd.value;
    if (!holds()) return false;
    const shown = pwd.value;
    await carryOut(shown, () => {});
    showHeld(shown);
    return holds();
  }

  return { pwd, oriPwd, hasField, add, remove, commit, mayClose, settle };
}
