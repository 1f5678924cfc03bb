/** Start at login, and the proxy through which the client reaches the service. */
export { AutoLauncherService, type ProxyRoads } from './autoLauncherService';
export { createLoginEntry, type LoginEntry } from './loginEntry';
