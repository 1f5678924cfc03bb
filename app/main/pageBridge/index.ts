/** The windows' side of the main process: which objects they get, and the script that hands them over. */
export { BRIDGE_ROOT, type BridgeFacts, type BridgeRoot } from './bridgeFacts';
export { createBridgeScript } from './createBridgeScript';
