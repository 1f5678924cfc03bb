import type { System } from '../../shell/api';
import { logger } from '../common';

/** Opens addresses of the web outside the client's windows. */
export interface ExternalService {
  /** The frame name "NotLogin" asks for the address as it is, without a login jump. */
  open(address: string, frameName?: string): void;
  /** The address under which a page of the service opens signed in. */
  buildExternalUrl(address: string): Promise<string>;
}

export function createExternalService(system: System): ExternalService {
  return {
    open(address) {
      if (!isWebAddress(address)) return;
      system.openExternal(address).catch((error: unknown) => {
        logger.error(`[external] the browser can't be opened: ${String(error)}`);
      });
    },
    buildExternalUrl: (address) => Promise.resolve(address),
  };
}

/** Only such addresses ever leave the client. */
export function isWebAddress(address: string): boolean {
  return /^https?:\/\//i.test(address) && URL.canParse(address);
}
