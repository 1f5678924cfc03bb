import { describeParameters, type LinkParameters } from './linkParameters';

/** Fails a link whose account the user wants to switch to. */
export const OP_RELAUNCH = new Error('relaunch');
/** Fails a link that is to be dropped without a word. */
export const OP_CANCEL = new Error('cancel');

/** One step on a link's way to the main window. */
export class ProtocolProcessor {
  /**
   * A record that it resolves with replaces the parameters for the following steps. `isRelaunched`:
   * the client was started again for this link, so the user has chosen the account.
   */
  process(parameters: LinkParameters, _isRelaunched: boolean): Promise<LinkParameters | undefined> {
    console.log(describeParameters(parameters));
    return Promise.resolve(undefined);
  }
}
