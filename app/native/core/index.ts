/**
 * The core SDK and the network-service object over the drive service's commands.
 *
 * It keeps every list it was given in a local database that lives in a thread of its own, and cuts sorted
 * pages from it: first as the list was, then as the service has it now. Of a library it is told only what
 * has changed since the mark that came with it, so whatever shows in a library's entries is followed in
 * `service/store/libraryChanges.ts`. Both sides order names by `base/compareNames.ts`.
 *
 * A broken connection leaves open whether the service has acted, so a command is sent again, under its id.
 * What an outage has left open keeps that when it is asked for again, where a second one would do more or be
 * refused (`resumedCommands`).
 */
export { compareNames } from '@base/compareNames';
export { AppInfoObject } from './network/appInfoObject';
export { RelqSDKJSObject } from './network/relqSDKJSObject';
export { messages } from './records';
export { ZyvoContextV8, ZyvoGlobalContextV8, ZyvoSDKV8 } from './zyvoSDKV8';
