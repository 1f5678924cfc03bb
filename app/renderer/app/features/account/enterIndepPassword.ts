import type { WindowDialogs } from '@core/user/windowDialogs';
import { openDialog } from '@shared/ui';
import EnterIndepPassword from './EnterIndepPassword.vue';

/** Asks for the independent password until it is given or another account is chosen. */
export const enterIndepPassword: WindowDialogs['enterIndepPassword'] = ({
  uin,
  name,
  done,
  leave,
}) => {
  return openDialog(EnterIndepPassword, (close) => ({
    uin,
    name,
    onDone: () => {
      close();
      done();
    },
    onLeave: () => {
      close();
      leave();
    },
  })).close;
};
