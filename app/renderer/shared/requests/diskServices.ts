import { createDiskService } from './diskService';
import { serviceNamespace } from './serviceNamespace';

export const namespace = serviceNamespace(createDiskService);
