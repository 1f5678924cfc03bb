import { logger } from '@main/common';
import type { LinkParameters } from '../linkParameters';
import { OP_CANCEL, ProtocolProcessor } from '../protocolProcessor';

/** Drops links that come within the limit after the last one that passed. */
export class ProtocolGeneralThrottle extends ProtocolProcessor {
  private lastPassed = 0;

  constructor(
    private readonly seconds: number,
    private readonly now = Date.now,
  ) {
    super();
  }

  override async process(parameters: LinkParameters): Promise<LinkParameters> {
    const time = this.now();
    if (time - this.lastPassed <= this.seconds * 1000) {
      logger.info('[client] too frequently for general process');
      throw OP_CANCEL;
    }
    this.lastPassed = time;
    return parameters;
  }
}

/** Drops links for a share that another one asked for within the limit. */
export class ProtocolShareKeyThrottle extends ProtocolProcessor {
  private readonly lastPassed = new Map<string, number>();

  constructor(
    private readonly seconds: number,
    private readonly now = Date.now,
  ) {
    super();
  }

  override async process(parameters: LinkParameters): Promise<LinkParameters> {
    const { share_key: key } = parameters;
    if (!key) return parameters;
    const time = this.now();
    const last = this.lastPassed.get(key);
    if (last !== undefined && time - last <= this.seconds * 1000) {
      logger.info(`[client] too frequently for share_key: ${key}`);
      throw OP_CANCEL;
    }
    this.lastPassed.set(key, time);
    return parameters;
  }
}
