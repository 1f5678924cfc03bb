import { store } from '@core/store';
import { bridge } from '@shared/bridge';

export const encrypt = {
  /** All of a safebox password that ever leaves its field. */
  async safeKey(password: string): Promise<string> {
    if (!store.state.safebox?.publicKey) await store.dispatch('safebox/loadPubicKey');
    const { safebox, userInfo } = store.state;
    if (!safebox?.publicKey) throw new Error('无法连接服务，请稍后重试');
    return bridge().enc.encrypt(safebox.publicKey, userInfo.uin ?? '', password);
  },
};
