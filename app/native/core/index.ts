/** The core SDK and the network-service object over the drive service's commands. */
export { compareNames } from '@base/compareNames';
export { AppInfoObject } from './network/appInfoObject';
export { RelqSDKJSObject } from './network/relqSDKJSObject';
export { messages } from './records';
export { ZyvoContextV8, ZyvoGlobalContextV8, ZyvoSDKV8 } from './zyvoSDKV8';
