/** Requests to the drive: typed calls through the core SDK, raw commands, and their results. */
export { build } from './build';
export { DiskInvoker, type CookieStore } from './diskInvoker';
export { RelqAppType, RelqLoginInfoType, RelqLoginType } from './enumerations';
export { FeedInvoker } from './feedInvoker';
export { NoteInvoker } from './noteInvoker';
export { ProtobufPacker } from './protobufPacker';
export { RelqRequest, type RelqContext } from './relqRequest';
export { SdkReadbale } from './sdkReadbale';
export { SDKRequest, type SdkContext } from './sdkRequest';
export { SDKService, type Tickets } from './sdkService';
export { TeamInvoker } from './teamInvoker';
export { UserInvoker } from './userInvoker';
