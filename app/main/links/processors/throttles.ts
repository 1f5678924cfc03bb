import { logger } from '@main/common';
import type { LinkParameters } from '../linkParameters';
import { OP_CANCEL, ProtocolProcessor } from '../protocolProcessor';

/** Drops links that come within the limit after the last one of their kind that passed. */
abstract class ProtocolThrottle extends ProtocolProcessor {
  private readonly lastPassed = new Map<string, number>();

  constructor(
    private readonly seconds: number,
    private readonly now = () => performance.now(),
  ) {
    super();
  }

  /** None for links that pass at any time. */
  protected abstract kindOf(parameters: LinkParameters): string | undefined;

  override async process(parameters: LinkParameters): Promise<LinkParameters> {
    const kind = this.kindOf(parameters);
    if (!kind) return parameters;
    const time = this.now();
    const last = this.lastPassed.get(kind);
    if (last !== undefined && time - last <= this.seconds * 1000) {
      logger.info(`[client] too frequently for ${kind}`);
      throw OP_CANCEL;
    }
    this.lastPassed.set(kind, time);
    return parameters;
  }
}

export class ProtocolGeneralThrottle extends ProtocolThrottle {
  protected kindOf(): string {
    return 'general process';
  }
}

export class ProtocolShareKeyThrottle extends ProtocolThrottle {
  protected kindOf({ share_key: key }: LinkParameters): string | undefined {
    return key && `share_key: ${key}`;
  }
}
