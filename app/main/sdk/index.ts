/** Requests to the drive: typed calls through the core SDK, raw commands, and their results. */
export { DiskInvoker } from './diskInvoker';
export { RelqLoginInfoType, RelqLoginType } from './enumerations';
export { FeedInvoker } from './feedInvoker';
export { NoteInvoker } from './noteInvoker';
export { RelqRequest } from './relqRequest';
export { SdkReadbale } from './sdkReadbale';
export { SDKRequest } from './sdkRequest';
export { SDKService } from './sdkService';
export { TeamInvoker } from './teamInvoker';
export { UserInvoker } from './userInvoker';
