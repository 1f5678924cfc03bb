import { bussType } from '../base/businessTypes';
import { DiskService } from './diskService';
import { serviceNamespace } from './serviceNamespace';

export const namespace = serviceNamespace(DiskService, bussType.PERSON);
