/**
 * The signed-in account and everything that was made for it. When a session ends for good in a running
 * client, the user signs in again on a panel of the main window; everything stays there behind it, and all
 * commands wait for that.
 */
export { NativeBridge, type NativeBridgeParts } from './nativeBridge';
export { signInOfPage } from './signInOfPage';
export { verifyHttpProxy } from './verifyHttpProxy';
