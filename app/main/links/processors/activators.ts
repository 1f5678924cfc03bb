/*
 * Two steps that bring a window forward when a link comes in. Both answer nothing, so the link's
 * parameters pass on unchanged, and both log a failure instead of throwing, since a throw would
 * end the link's way.
 */
import { logger } from '@main/common';
import type { LinkParameters } from '../linkParameters';
import { ProtocolProcessor } from '../protocolProcessor';

const FROM_LINK = 1;

/** Brings the main window forward. */
export class ProtocolWindowActivator extends ProtocolProcessor {
  constructor(private readonly application: { focusOrReOpen?(): void }) {
    super();
  }

  override async process(): Promise<undefined> {
    try {
      this.application.focusOrReOpen?.();
    } catch (error) {
      logger.error(`[client] activate main window error: ${String(error)}`);
    }
  }
}

export interface LoginWindow {
  isSignedIn(): boolean;
  orderFront(type: number): Promise<unknown>;
}

/** Brings the login program's window forward while nobody is signed in. */
export class ProtocolNativeActivator extends ProtocolProcessor {
  constructor(private readonly login: LoginWindow) {
    super();
  }

  override async process(_parameters: LinkParameters): Promise<undefined> {
    // When signed in, this step does nothing.
    if (this.login.isSignedIn()) return;
    // Not awaited: the following steps start without waiting for the window.
    this.login.orderFront(FROM_LINK).catch((error: unknown) => {
      logger.error(`[client] activate login process error: ${String(error)}`);
    });
  }
}
