import { bussType } from '../base/businessTypes';
import { SearchService } from './searchService';
import { serviceNamespace } from './serviceNamespace';

export const namespace = serviceNamespace(SearchService, bussType.PERSON);
