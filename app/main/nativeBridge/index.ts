/** The signed-in account and everything that was made for it. */
export type { LoginFailureRecord } from './loginRecord';
export { NativeBridge, type NativeBridgeParts } from './nativeBridge';
export { signInOfPage } from './signInOfPage';
export { verifyHttpProxy, type VerifyProxy } from './verifyHttpProxy';
