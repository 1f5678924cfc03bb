import type { WindowDialogs } from '@core/user/windowDialogs';
import { mountAtPageEnd } from '@shared/ui';
import EnterIndepPassword from './EnterIndepPassword.vue';

/** Asks for the independent password until it is given or another account is chosen. */
export const enterIndepPassword: WindowDialogs['enterIndepPassword'] = ({
  state,
  commit,
  dispatch,
}) => {
  const close = mountAtPageEnd(EnterIndepPassword, {
    uin: state.uin,
    name: state.nick_name,
    onDone: () => {
      close();
      commit('setLoaded', true);
    },
    onLeave: () => {
      close();
      void dispatch('logout');
    },
  });
  return close;
};
