/**
 * Ways between the client and the web: links of the client's own scheme that come in, and addresses
 * that open in the system's browser.
 */
export {
  Client,
  METHOD_DOWNLOAD,
  METHOD_PLAYVIDEO,
  SCHEME_ZYVO,
  type ApplicationHooks,
} from './client';
export { keepEarlyLinks } from './earlyLink';
export { createExternalService, type ExternalService } from './externalService';
export * from './processors';
export { isWebAddress } from '@base/webAddresses';
