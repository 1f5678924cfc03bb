/** The steps of a link's way: who comes forward, whose link it is, how often, and where it goes. */
export { ProtocolNativeActivator, ProtocolWindowActivator } from './activators';
export { ProtocolDownloader, ProtocolVideoPlayer } from './deliveries';
export { ProtocolLoginChecker, ProtocolPlayVideoLoginChecker } from './loginCheckers';
export { ProtocolGeneralThrottle, ProtocolShareKeyThrottle } from './throttles';
