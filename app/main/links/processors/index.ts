/** The steps of a link's way: who comes forward, whose link it is, how often, and where it goes. */
export { ProtocolNativeActivator, ProtocolWindowActivator, type LoginWindow } from './activators';
export { ProtocolDownloader, ProtocolVideoPlayer, type SendToMainWindow } from './deliveries';
export {
  ProtocolLoginChecker,
  ProtocolPlayVideoLoginChecker,
  type LoginCheckerParts,
  type Reports,
} from './loginCheckers';
export { ProtocolGeneralThrottle, ProtocolShareKeyThrottle } from './throttles';
