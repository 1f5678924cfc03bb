/** Start at login, and the proxy through which the client reaches the service. */
export { AutoLauncherService } from './autoLauncherService';
export { createLoginEntry } from './loginEntry';
