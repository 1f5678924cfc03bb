import { bussType } from '../base/businessTypes';
import { ShareService } from './shareService';
import { serviceNamespace } from './serviceNamespace';

export const namespace = serviceNamespace(ShareService, bussType.PERSON);
