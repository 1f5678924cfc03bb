import { SearchService } from './searchService';
import { serviceNamespace } from './serviceNamespace';

export const namespace = serviceNamespace((space) => new SearchService(space));
