/** The main process's ends of the channels to the login program, the player and the file manager. */
import { ipcInteraction } from './ipcInteraction';
import { shellUpload } from './shellUpload';

export { channelPath, companionProgram } from '@protocol/frames/channels';
export { connectCompanionHost } from './companionHost';
export {
  IPCInteraction,
  ipcInteraction,
  LoginProgramSilent,
  SessionRefused,
  toProxyRecord,
  type SignInResult,
} from './ipcInteraction';
export { IPCMessageCommand, IPCMessageType } from '@protocol/frames/ipcMessage';
export { IPCService, type Reply } from './ipcService';
export type { SignInData } from '@protocol/frames/loginRecords';
export { ShellUpload, shellUpload } from './shellUpload';

/** Called first thing, so that the login program comes up while the client still loads. */
export function openCompanionChannels(): void {
  ipcInteraction.open();
  shellUpload.open();
}
