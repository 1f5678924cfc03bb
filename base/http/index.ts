/**
 * HTTP and the user's proxy, for every program. It stands on Node's own client, because it lies on the way
 * to the first window and a library for it takes a tenth of a second to load.
 *
 * Every request goes through here, for only here the proxy is known, and never used for this machine. The
 * transfer engines keep a faster client on its rule, and the browser, which learns of a proxy only at its
 * start, gets a relay of the shell.
 */
export { readText } from './bodies';
export { ProxyFailure, Silence, wasCut } from './failures';
export { HttpClient } from './httpClient';
export { isOfLostService, KEPT_SERVICE, shunReplacedService } from './keptService';
export { proxyFor, proxyHeaders, readProxy, type Proxy } from './proxy';
export { openTunnel } from './tunnel';
