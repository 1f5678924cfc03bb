import { constants } from '../base/constants';
import { cookie } from '../base/cookie';

/**
 * The proof that the independent password was given in this session. It outlives a reload of the
 * page, and counts only for the user who gave the password.
 */
export const indepToken = {
  keep(uin: number | string, token: string): void {
    const domain = constants.DOMAIN;
    cookie.set('indep_token', token, { domain });
    cookie.set('indep', String(uin), { domain });
  },
  isKnownFor(uin: number | string): boolean {
    return Boolean(cookie.get('indep_token')) && cookie.get('indep') === String(uin);
  },
  forget(): void {
    cookie.remove('indep_token');
    cookie.remove('indep');
  },
};
