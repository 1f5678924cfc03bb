import type { ZyvoJSBridge } from '../../bridge';

/** Enough of the main process for pictures: facts, and calls that do nothing. */
export function installFakeBridge(facts: Partial<Record<keyof ZyvoJSBridge, unknown>> = {}): void {
  const silent: unknown = new Proxy(() => undefined, { get: () => silent, apply: () => undefined });
  const known: Record<string, unknown> = {
    platform: 'linux',
    env: { reqDebugEnv: null },
    ...facts,
  };
  window.ZyvoJSBridge = new Proxy({} as ZyvoJSBridge, {
    get: (_, name) => (name in known ? known[String(name)] : silent),
    has: () => true,
  });
}
