import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { execPath, memorize } from '../common';
import type { BridgeFacts } from './bridgeFacts';

const readScript = memorize(() => readFileSync(join(execPath(), 'bridge.js'), 'utf8'));

/** The script that runs in a window before its page and makes `ZyvoJSBridge`. */
export function createBridgeScript(facts: BridgeFacts): string {
  return `(() => {\n${readScript()}\npage.installBridge(${JSON.stringify(facts)});\n})();`;
}
