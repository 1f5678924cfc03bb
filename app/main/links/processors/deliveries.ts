import {
  EXTERNAL_REQUEST,
  EXTERNAL_REQUEST_DOWNLOAD,
  EXTERNAL_REQUEST_PLAYVIDEO,
  logger,
} from '@main/common';
import { describeParameters, type LinkParameters } from '../linkParameters';
import { ProtocolProcessor } from '../protocolProcessor';
import { StoreFlag, type StoreMirror } from './storeFlag';

/** Sends a message to the main window; dropped when there is none. */
export type SendToMainWindow = (channel: string, payload: unknown) => void;

/** Hands requests to the main window as soon as its transfers are set up. */
class Delivery extends ProtocolProcessor {
  private readonly ready: StoreFlag;

  constructor(
    store: StoreMirror,
    private readonly send: SendToMainWindow,
  ) {
    super();
    this.ready = new StoreFlag(
      store,
      ({ manager }) => manager?.ready,
      () => logger.info('[client] store manager ready'),
    );
  }

  protected async deliver(type: string, payload: unknown, line: string): Promise<void> {
    await this.ready.wait();
    logger.info(line);
    this.send(EXTERNAL_REQUEST, { type, payload });
  }
}

/** Asks the main window to download a share's content. */
export class ProtocolDownloader extends Delivery {
  override async process({ uin, share_key: key }: LinkParameters): Promise<undefined> {
    logger.info(`[client] download for uin: ${uin}, with share_key: ${key}`);
    const line = `[client] download share_key after ready: ${key}`;
    void this.deliver(EXTERNAL_REQUEST_DOWNLOAD, key ? [key] : [], line);
  }
}

/** Asks the main window to play a video. */
export class ProtocolVideoPlayer extends Delivery {
  override async process(parameters: LinkParameters): Promise<undefined> {
    const shown = describeParameters(parameters);
    logger.info(`[client] play for payload ${shown}`);
    const line = `[client] paly share_key after ready: ${shown}`;
    void this.deliver(EXTERNAL_REQUEST_PLAYVIDEO, parameters, line);
  }
}
