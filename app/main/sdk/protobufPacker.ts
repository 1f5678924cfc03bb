import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { MessageCodec, type MsgBody } from '../../../protocol';
import { logger } from '../common';

export interface PackerOptions {
  /** Descriptors of the envelope and the start-up commands; small, read at once. */
  preloadPath: string;
  /** Descriptors of every command; read later in the background. */
  mainPath: string;
}

const MAIN_SET_DELAY = 4000;

const startUpRequests = [
  '.zyvo.DiskUserInfoGetMsgReq_body',
  '.zyvo.CloudConfigGetMsgReq_body',
  '.zyvo.SafeBoxCheckStatusMsgReq_body',
  '.zyvo.SafeBoxPublicKeyGetMsgReq_body',
  '.zyvo.OdGetTaskListMsgReq_body',
];

/** Turns plain records into the service's messages and back. */
export class ProtobufPacker {
  private codec_: MessageCodec;
  private ready_ = false;
  private loading_ = false;
  private settleReady_!: { resolve(): void; reject(error: unknown): void };
  private readonly mainSet_ = new Promise<void>((resolve, reject) => {
    this.settleReady_ = { resolve, reject };
  });

  constructor(private readonly options_: PackerOptions) {
    this.codec_ = new MessageCodec(JSON.parse(readFileSync(options_.preloadPath, 'utf8')));
    // Whoever waits for the main set is told of a failure; it is logged where it happens.
    this.mainSet_.catch(() => {});
    setTimeout(() => this.loadMainProto(), MAIN_SET_DELAY).unref();
  }

  /** Starts the one reading of the main set. */
  loadMainProto(): void {
    if (this.loading_) return;
    this.loading_ = true;
    void this.readMainSet_();
  }

  /** Resolves once every command can be packed; rejects when the main set can't be read. */
  loadReady(): Promise<void> {
    return this.mainSet_;
  }

  /** A start-up command is packed at once, any other waits for the main set. */
  async pack(record: MsgBody): Promise<Uint8Array> {
    const request = (record.ReqMsg_body ?? {}) as Record<string, unknown>;
    if (!this.ready_ && !startUpRequests.some((name) => name in request)) await this.loadReady();
    return this.codec_.encode(record);
  }

  unpack(bytes: Uint8Array): MsgBody {
    return this.codec_.decode(bytes);
  }

  private async readMainSet_(): Promise<void> {
    try {
      this.codec_ = new MessageCodec(JSON.parse(await readFile(this.options_.mainPath, 'utf8')));
      this.ready_ = true;
      logger.trace('the main packer load success');
      this.settleReady_.resolve();
    } catch (error) {
      logger.error('the main packer cannot be loaded', error);
      this.settleReady_.reject(error);
    }
  }
}
