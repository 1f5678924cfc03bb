/**
 * Ways between the client and the web: links of the client's own scheme that come in, and addresses that
 * open in the system's browser.
 *
 * The system hands a link to the client as a start argument. It goes through the steps of its method (whose
 * account it is, how often it came) and to the main window as `EXTERNAL_REQUEST`, once the window's store
 * says `manager.ready`. `service/site/clientLink.ts` makes them for web pages. Everybody on the machine can
 * read the browser's command line, so a page that opens signed in is fetched by `app/shell/handOver.ts`, with a
 * ticket that counts once.
 */
export {
  Client,
  METHOD_DOWNLOAD,
  METHOD_PLAYVIDEO,
  SCHEME_ZYVO,
  type ApplicationHooks,
} from './client';
export { earlyStarts, keepEarlyLinks } from './earlyLink';
export { createExternalService, type ExternalService } from './externalService';
export { outsidePictures } from './outsidePictures';
export * from './processors';
export { isWebAddress } from '@base/webAddresses';
