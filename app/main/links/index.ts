/** Ways between the client and the web: addresses that open in the system's browser. */
export { createExternalService, isWebAddress, type ExternalService } from './externalService';
