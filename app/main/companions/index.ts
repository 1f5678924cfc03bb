/** The main process's ends of the channels to the login program, the player and the file manager. */
import { ipcInteraction } from './ipcInteraction';
import { shellUpload } from './shellUpload';

export { channelPath, companionProgram, type ChannelName } from '@protocol/frames/channels';
export { connectCompanionHost, type CompanionHost } from './companionHost';
export {
  IPCInteraction,
  ipcInteraction,
  LoginProgramSilent,
  SessionRefused,
  toProxyRecord,
  type Notification,
  type SignInResult,
} from './ipcInteraction';
export {
  IPCMessage,
  IPCMessageCommand,
  IPCMessageFlag,
  IPCMessageType,
} from '@protocol/frames/ipcMessage';
export { IPCService, type Reply } from './ipcService';
export type {
  LoginFailure,
  NetProxyData,
  SignInData,
  TicketData,
} from '@protocol/frames/loginRecords';
export { ShellUpload, shellUpload } from './shellUpload';

/** Called first thing, so that the login program comes up while the client still loads. */
export function openCompanionChannels(): void {
  ipcInteraction.open();
  shellUpload.open();
}
