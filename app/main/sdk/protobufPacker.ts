import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { MessageCodec, type MsgBody } from '@protocol';
import { commandDescriptors, hasCommand } from '@protocol/commandDescriptors';
import { logger } from '../common';

export interface PackerOptions {
  /** Descriptors of the envelope and the start-up commands; small, read at once. */
  preloadPath: string;
  /** Descriptors of every command; read later in the background. */
  mainPath: string;
}

type Descriptors = ConstructorParameters<typeof MessageCodec>[0];

const MAIN_SET_DELAY = 4000;
const REQUEST = /^\.zyvo\.(\w+)MsgReq_body$/;

/**
 * Turns plain records into the service's messages and back. A command's messages are compiled when
 * it is first used: all of them at once would hold up the windows.
 */
export class ProtobufPacker {
  private descriptors_: Descriptors;
  private readonly codecs_ = new Map<string, MessageCodec>();
  private ready_ = false;
  private loading_ = false;
  private settleReady_!: { resolve(): void; reject(error: unknown): void };
  private readonly mainSet_ = new Promise<void>((resolve, reject) => {
    this.settleReady_ = { resolve, reject };
  });

  constructor(private readonly options_: PackerOptions) {
    this.descriptors_ = JSON.parse(readFileSync(options_.preloadPath, 'utf8')) as Descriptors;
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

  /** A command of the start-up set is packed at once, any other waits for the main set. */
  async pack(record: MsgBody): Promise<Uint8Array> {
    const command = commandOf(record);
    if (!this.ready_ && !hasCommand(this.descriptors_, command)) await this.loadReady();
    return this.codecOf_(command).encode(record);
  }

  /** The answer to a command that was packed here. */
  unpack(bytes: Uint8Array, command: string): MsgBody {
    return this.codecOf_(command).decode(bytes);
  }

  private codecOf_(command: string): MessageCodec {
    const known = this.codecs_.get(command);
    if (known) return known;
    const codec = new MessageCodec(commandDescriptors(this.descriptors_, command));
    this.codecs_.set(command, codec);
    return codec;
  }

  private async readMainSet_(): Promise<void> {
    try {
      this.descriptors_ = JSON.parse(await readFile(this.options_.mainPath, 'utf8')) as Descriptors;
      this.ready_ = true;
      logger.trace('the main packer load success');
      this.settleReady_.resolve();
    } catch (error) {
      logger.error('the main packer cannot be loaded', error);
      this.settleReady_.reject(error);
    }
  }
}

function commandOf(record: MsgBody): string {
  const names = Object.keys(record.ReqMsg_body ?? {}).map((field) => REQUEST.exec(field)?.[1]);
  return names.find(Boolean) ?? '';
}
