import { IndepPwdService } from './indepPwdService';
import { serviceNamespace } from './serviceNamespace';

/** The independent password belongs to the account, not to a space: no business type. */
export const namespace = serviceNamespace(() => new IndepPwdService({}));
